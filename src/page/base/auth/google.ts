import { isRecord } from '../../../shared/json';
import { conf } from '../conf';
import { Events } from '../halvoran/events';

const redirectUri = 'com.zuvo:/google-oauth';
const exchangeTimeoutMs = 30_000;

interface Outcome {
  error: string | undefined;
  accessToken?: string;
}

/**
 * Asks for consent in the system's browser, waits for the address that it leads back to, and exchanges the code in it. Answers
 * nothing when the person refused.
 */
export async function signInWithGoogle(signal: AbortSignal): Promise<Outcome | undefined> {
  // Any program can open such an address. Only who knows both texts, which never leave here, can go on.
  const state = randomText();
  const verifier = randomText();
  const challenge = toBase64Url(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier)));
  if (signal.aborted) return undefined;

  const { authorisationUrl, clientId } = conf.signInProviders.google;
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: clientId,
    redirect_uri: redirectUri,
    scope: 'openid email https://www.googleapis.com/auth/userinfo.email',
    state,
    code_challenge: challenge,
    code_challenge_method: 'S256',
  });
  // Blanks must stand as %20 here.
  hostBridge.openExternalUrl(`${authorisationUrl}?${query.toString().replaceAll('+', '%20')}`);
  const code = await waitForCode(state, signal);
  return code ? exchangeCode(code, verifier, signal) : undefined;
}

/** Answers at the first address that belongs to this sign-in; without a code in it, with an empty text. */
function waitForCode(state: string, signal: AbortSignal): Promise<string> {
  return new Promise((resolve) => {
    const owner = {};
    const end = (code: string): void => {
      Events.off('handle-deep-link', undefined, owner);
      resolve(code);
    };
    signal.addEventListener('abort', () => end(''), { once: true });
    Events.on(
      'handle-deep-link',
      (url) => {
        const parameters = readAnswer(url);
        if (parameters?.get('state') === state) end(parameters.get('code') ?? '');
      },
      owner,
    );
  });
}

/** The parameters of an address that the provider may have led back to. */
export function readAnswer(url: string): URLSearchParams | undefined {
  if (!URL.canParse(url)) return undefined;
  const { protocol, host, pathname, searchParams } = new URL(url);
  return `${protocol}${host}${pathname}` === redirectUri ? searchParams : undefined;
}

async function exchangeCode(code: string, verifier: string, signal: AbortSignal): Promise<Outcome> {
  const { tokenUrl, clientId } = conf.signInProviders.google;
  const body = new URLSearchParams({
    client_id: clientId,
    redirect_uri: redirectUri,
    grant_type: 'authorization_code',
    code,
    code_verifier: verifier,
  });
  try {
    const response = await fetch(tokenUrl, {
      method: 'POST',
      body,
      signal: AbortSignal.any([signal, AbortSignal.timeout(exchangeTimeoutMs)]),
    });
    if (!response.ok) return { error: response.statusText || `Status ${response.status}` };
    const answer: unknown = await response.json();
    const accessToken = isRecord(answer) ? answer['access_token'] : undefined;
    if (typeof accessToken === 'string' && accessToken) return { error: undefined, accessToken };
    return { error: 'No token came back' };
  } catch (error) {
    return { error: error instanceof Error ? error.name : 'error' };
  }
}

const randomText = (): string => toBase64Url(crypto.getRandomValues(new Uint8Array(32)).buffer);

function toBase64Url(bytes: ArrayBuffer): string {
  const text = btoa(String.fromCharCode(...new Uint8Array(bytes)));
  return text.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}
