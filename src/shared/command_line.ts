type Environment = Readonly<Record<string, string | undefined>>;

interface Given {
  /** The names of the options that the program knows. */
  options: readonly string[];
  /** What arrived without an option. */
  strays: readonly string[];
  env: Environment;
  /** A command that works in every shell: cmd knows only double quotes. */
  example: string;
}

/**
 * npm keeps options that don't stand behind "--", and PowerShell swallows a "--" without quotes. Their values then arrive alone, or
 * nothing does. Answers what is wrong, so that nobody works with other data than those they named.
 */
export function findLostOption({ options, strays, env, example }: Given): string | undefined {
  const kept = options.find((name) => env[`npm_config_${name.replaceAll('-', '_')}`] !== undefined);
  if (kept === undefined && !strays.length) return undefined;
  const fault = kept === undefined ? `"${strays[0]}" belongs to no option` : `npm has kept "--${kept}" to itself`;
  return `${fault}. Options stand behind "--", which PowerShell needs in quotes: ${example}`;
}

/** Arguments that can't be parsed, in the words of Node.js without its advice on how to escape them. */
export const argumentFault = (error: unknown): string =>
  error instanceof Error ? (error.message.split('. ')[0] ?? '') : String(error);

/** Where the programs of a system keep the data of their user. */
export function applicationDataFolder(platform: string, home: string, env: Environment): string {
  if (platform === 'darwin') return `${home}/Library/Application Support`;
  if (platform === 'win32') return env['APPDATA'] || `${home}/AppData/Roaming`;
  return env['XDG_CONFIG_HOME'] || `${home}/.config`;
}
