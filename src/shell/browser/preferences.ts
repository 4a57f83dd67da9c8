import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** What no flag turns off. The browser keeps the file itself once it has run. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

export function writeFirstPreferences(profile: string, asksWhereToSave: boolean): void {
  const path = join(profile, "Default", "Preferences");
  if (existsSync(path)) return;
  mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
  writeFileSync(path, JSON.stringify({ ...PREFERENCES, download: { prompt_for_download: asksWhereToSave } }));
}
