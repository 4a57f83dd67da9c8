import { API_BASE_FOR_OTHERS } from "../session";

/** What a user pastes into a terminal, so that Claude Code reaches the workspace with a personal key. */
export const claudeMcpAddCommand = (key: string): string =>
  `claude mcp add tamberlyn-desktop ${API_BASE_FOR_OTHERS}/workspace/mcp --transport http --header "Authorization: Bearer ${key}"`;
