/*
 * Registers a global shortcut through the desktop portal in two requests: one creates a session,
 * the next binds the key to it. The outcome of each arrives as a later signal, which request()
 * turns into a promise. Presses reach the listener as signals bearing the session's handle, until
 * the returned function closes that session.
 */
import { randomBytes } from "node:crypto";
import { type Properties, Variant } from "./bus-format";
import type { SessionBus } from "./session-bus";

const PORTAL = "org.freedesktop.portal.Desktop /org/freedesktop/portal/desktop org.freedesktop.portal.GlobalShortcuts";
const SHORTCUT_ID = "show-tamberlyn";

/** "CommandOrControl+Shift+A" → "CTRL+SHIFT+a" */
function trigger(accelerator: string): string {
  const names: { [key: string]: string } = { commandorcontrol: "CTRL", control: "CTRL", ctrl: "CTRL", super: "LOGO" };
  const parts = accelerator.split("+");
  // Only the last part is the key and goes to lower case. Modifiers without an entry above are put
  // in capitals: "Ctrl+Alt+K" gives "CTRL+ALT+k".
  return parts
    .map((part, at) =>
      at === parts.length - 1 ? part.toLowerCase() : (names[part.toLowerCase()] ?? part.toUpperCase()),
    )
    .join("+");
}

/** The portal answers a request by a signal on an object whose path the caller can tell beforehand. */
async function request(
  bus: SessionBus,
  method: string,
  signature: string,
  args: (options: Properties) => unknown[],
): Promise<{ [name: string]: unknown }> {
  const token = `t${randomBytes(8).toString("hex")}`;
  // The path holds the caller's bus name without its colon and dots: ":1.42" becomes "1_42".
  const sender = bus.name.slice(1).replaceAll(".", "_");
  const path = `/org/freedesktop/portal/desktop/request/${sender}/${token}`;
  return new Promise((resolve, reject) => {
    // Listening starts before the call is made, as a quick answer would otherwise be missed. It
    // stops at the first answer.
    const answered = bus.onSignal(
      { path, interface: "org.freedesktop.portal.Request", member: "Response" },
      (answer) => {
        answered.then((stop) => stop()).catch(() => {});
        const [code, results] = answer;
        // Code 0 means success; any other code, or missing results, rejects.
        if (code === 0 && results instanceof Object) resolve({ ...results });
        else reject(new Error("The desktop refused the shortcut"));
      },
    );
    answered
      .then(() => bus.call(`${PORTAL}.${method}`, signature, args({ handle_token: new Variant("s", token) })))
      .catch(reject);
  });
}

/** The desktop asks its user whether the client may have the keys. Gives what takes them back. */
export async function registerPortalShortcut(
  bus: SessionBus,
  accelerator: string,
  listener: () => void,
): Promise<() => void> {
  const token = new Variant("s", `t${randomBytes(8).toString("hex")}`);
  const { session_handle: session } = await request(bus, "CreateSession", "a{sv}", (options) => [
    { ...options, session_handle_token: token },
  ]);
  const source = { interface: "org.freedesktop.portal.GlobalShortcuts", member: "Activated" };
  const stop = await bus.onSignal(source, ([from, id]) => {
    // The signal may concern another session or shortcut, so both must match.
    if (from === session && id === SHORTCUT_ID) listener();
  });
  const properties = {
    description: new Variant("s", "Show or hide Tamberlyn"),
    preferred_trigger: new Variant("s", trigger(accelerator)),
  };
  await request(bus, "BindShortcuts", "oa(sa{sv})sa{sv}", (options) => [
    session,
    [[SHORTCUT_ID, properties]],
    "",
    options,
  ]);
  return () => {
    stop();
    const close = `org.freedesktop.portal.Desktop ${session} org.freedesktop.portal.Session.Close`;
    // The session may already be gone, so a failure to close it is ignored.
    bus.call(close).catch(() => {});
  };
}
