import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AnswerOf, PathParamsOf, RouteName } from '../../shared/protocol/routes';
import type { Core, Session } from '../core/core';
import type { Delivery } from '../core/work';
import type { JsonText, Page, handled } from './answers';
import type { Values } from './values';

/** What the service was started with. */
export interface Settings {
  /** The origin of the page that may call the service. */
  origin: string;
  /** The origin under which a web server hands on what others ask. */
  address?: string | undefined;
  /** Sign-up steps after the account is made, for trying their screens. */
  signupSteps: readonly string[];
  /** The folder of uploaded files. */
  uploads: string;
  /** The folder of the built page, which other browsers get from here. */
  page?: string | undefined;
  /** The program that prints pages; without one there are no PDF files and pictures. */
  browser?: string | undefined;
  /** The program that draws up files beside the service. */
  exporter?: string | undefined;
}

/** Where the browser of this request finds the service. */
export const siteOf = ({ headers: { host = '' } }: IncomingMessage, { address }: Settings): string =>
  address !== undefined && new URL(address).host === host ? address : `http://${host}`;

/** One request on its way through a handler. */
export interface CallContext {
  core: Core;
  settings: Settings;
  /** The signed-in person; on calls that need nobody signed in the id is empty without a valid token. */
  session: Session;
  values: Values;
  request: IncomingMessage;
  response: ServerResponse;
  /** Aborts when the caller waits for no answer any more. */
  left: AbortSignal;
  /** Hands changes that are on disk to the open streams. */
  push: (deliveries: readonly Delivery[]) => void;
}

export interface Call<N extends RouteName = RouteName> extends CallContext {
  params: PathParamsOf<N>;
}

type Answer<N extends RouteName> = AnswerOf<N> | JsonText | Page | typeof handled;
export type Handler<N extends RouteName = RouteName> = (call: Call<N>) => Answer<N> | Promise<Answer<N>>;
export type Handlers = { [N in RouteName]?: Handler<N> };
