import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord, merge } from '../../../shared/json';

/** A password belongs into the key store alone, and what one person has typed is not offered to the next. */
const wanted = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { enabled: false, profile_enabled: false, credit_card_enabled: false },
  // Exports are saved when they are done, long after the click: the second one would be asked about.
  profile: { password_manager_leak_detection: false, default_content_setting_values: { automatic_downloads: 1 } },
  translate: { enabled: false },
};

/** Switches off what the browser would offer by itself over the page. To be called while no browser runs on the profile. */
export function keepBrowserQuiet(profileFolder: string): void {
  const folder = join(profileFolder, 'Default');
  const file = join(folder, 'Preferences');
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, JSON.stringify(merge(readPreferences(file), wanted)));
}

function readPreferences(file: string): Record<string, unknown> {
  try {
    const read: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return isRecord(read) ? read : {};
  } catch {
    // None yet, or damaged: the browser would begin anew as well.
    return {};
  }
}
