import { createInterface } from 'node:readline';
import { Writable } from 'node:stream';
import type { Core } from './core/core';
import { Refusal } from './core/refusal';
import { Accounts } from './http/accounts';

/** Asks for a new password of the account and sets it. It is read from the input: arguments are there for everybody to see. */
export async function setPassword(core: Core, address: string): Promise<void> {
  const accounts = new Accounts(core);
  const email = accounts.addressOf(address);
  if (!accounts.find(email)) throw new Error(`These data have no account for ${email}`);
  const [password = '', again] = await askUnseen(['New password: ', 'Once more: ']);
  if (password !== again) throw new Error('The two passwords differ; nothing was changed');
  await accounts.setPassword(email, password).catch((error: unknown) => {
    throw error instanceof Refusal ? new Error('A password has 8 to 1024 characters; nothing was changed') : error;
  });
  console.log(`The password of ${email} is set. Log in with it anew in every window.`);
}

/** Fewer answers than questions when the input ends early. */
async function askUnseen(questions: readonly string[]): Promise<string[]> {
  const nowhere = new Writable({ write: (_chunk, _encoding, done) => done() });
  const lines = createInterface({
    input: process.stdin,
    output: nowhere,
    terminal: process.stdin.isTTY,
    historySize: 0,
  });
  const answers: string[] = [];
  process.stdout.write(questions[0] ?? '');
  for await (const line of lines) {
    const next = questions[answers.push(line)];
    process.stdout.write(`\n${next ?? ''}`);
    if (next === undefined) break;
  }
  lines.close();
  return answers;
}
