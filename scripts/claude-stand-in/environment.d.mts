export function standInEnvironment(folder: string): {
  QOR_CLAUDE_BIN: string;
  CLAUDE_CONFIG_DIR: string;
  QOR_CODE_WORKSPACE: string;
};
