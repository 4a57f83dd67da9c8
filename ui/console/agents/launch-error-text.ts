const TEXTS = [
  ["mint refused (HTTP 401)", "Not authorized to launch — sign in as an admin (or reopen the Console) and retry."],
  ["no admin session", "Sign in as an admin to launch agents locally."],
  ["harness bundle missing", "Harness bundle missing from this build — run: npm run build (dev only)."],
] as const;

/** Says why an agent did not start on this computer. */
export const describeLaunchError = (message: string): string =>
  TEXTS.find(([sign]) => message.includes(sign))?.[1] ?? message;
