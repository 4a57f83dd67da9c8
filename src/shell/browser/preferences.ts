import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** What no flag turns off. The browser keeps the file itself once it has run. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // The pages' addresses tell what their user looked at.
  history: { saving_disabled: true },
  translate: { enabled: false },
};

export function writeFirstPreferences(profile: string, asksWhereToSave: boolean): void {
  const path = join(profile, "Default", "Preferences");
  if (existsSync(path)) return;
  mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
  writeFileSync(path, JSON.stringify({ ...PREFERENCES, download: { prompt_for_download: asksWhereToSave } }));
}

/** The browser keeps what was typed into each page, to restore it after a crash. The next user must not find it. */
export function forgetTypedTexts(profile: string): void {
  rmSync(join(profile, "Default", "Sessions"), { recursive: true, force: true });
}
