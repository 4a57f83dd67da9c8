import { canActAsAdmin, getUiMode, openPlace, safePath } from "@core";

/** Opens an app's own screen. In the classic look administrators have it in the console. */
export function openApp(appId: string): void {
  if (canActAsAdmin() && getUiMode() === "classic") {
    openPlace({ kind: "page", path: safePath`/apps/${appId}` });
  } else openPlace({ kind: "app", appId });
}
