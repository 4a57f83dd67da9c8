export const isApplePlatform = (platform: string = navigator.platform): boolean => /Mac|iPhone|iPad/.test(platform);

/** A key that is pressed with the one for commands, as it is written on this computer. */
export const commandKeys = (key: string): string => (isApplePlatform() ? `⌘${key}` : `Ctrl+${key}`);
