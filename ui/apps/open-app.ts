import { canActAsAdmin, getUiMode, openPlace } from "@core";

/** Opens an app's own screen. In the classic look administrators have it in the console. */
export function openApp(appId: string): void {
  if (canActAsAdmin() && getUiMode() === "classic") {
    openPlace({ kind: "page", path: `/apps/${encodeURIComponent(appId)}` });
  } else openPlace({ kind: "app", appId });
}
