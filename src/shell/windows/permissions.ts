import type { Protocol } from "puppeteer-core";
import type { DevToolsSession } from "../browser/devtools";
import type { PagePolicy } from "../types";

/** The permissions that the host may grant, and the browser's names for them. */
const PERMISSIONS: [name: string, types: Protocol.Browser.PermissionType[]][] = [
  ["clipboard-sanitized-write", ["clipboardSanitizedWrite"]],
  ["clipboard-read", ["clipboardReadWrite"]],
  ["media", ["audioCapture", "videoCapture"]],
  ["geolocation", ["geolocation"]],
  ["notifications", ["notifications"]],
];

/** The browser cannot ask for each request, so the policy is asked beforehand. What is not named is refused to all. */
export async function grantPermissions(
  session: DevToolsSession,
  policy: PagePolicy,
  requestingUrl: string,
): Promise<void> {
  const isAllowed = (permission: string) => policy.allowPermission({ permission, isMainFrame: true, requestingUrl });
  const permissions = PERMISSIONS.flatMap(([name, types]) => (isAllowed(name) ? types : []));
  await session.send("Browser.grantPermissions", { permissions });
}
