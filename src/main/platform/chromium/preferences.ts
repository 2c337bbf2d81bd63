import { mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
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
function keepBrowserQuiet(profileFolder: string): void {
  const folder = join(profileFolder, 'Default');
  const file = join(folder, 'Preferences');
  mkdirSync(folder, { recursive: true });
  // On a full disk the former ones stay.
  writeFileSync(`${file}.new`, JSON.stringify(merge(readPreferences(file), wanted)));
  renameSync(`${file}.new`, file);
}

/** A profile that can be written: the given one, or else a new one that only lasts for this start. */
export function prepareProfile(profileFolder: string): { folder: string; isTemporary: boolean } {
  try {
    keepBrowserQuiet(profileFolder);
    return { folder: profileFolder, isTemporary: false };
  } catch (error) {
    console.error(`The browser's profile can't be written: ${String(error)}`);
    const folder = mkdtempSync(join(tmpdir(), 'zuvo-browser-'));
    keepBrowserQuiet(folder);
    return { folder, isTemporary: true };
  }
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
