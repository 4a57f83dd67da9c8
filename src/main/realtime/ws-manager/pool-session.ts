import type { GetMainWindow } from "../../windows/main-window-rule";

/** Whose channels these are, and where. Shared by the parts of the pool, and empty of a token after a sign-out. */
export interface PoolSession {
  token: string;
  base: string;
  getMainWindow: GetMainWindow;
}
