import { existsSync } from "node:fs";
import { connect } from "node:net";
import { resolve } from "node:path";

/** A server that is merely too busy to answer counts as listening. */
export const hasNoListener = (path: string): Promise<boolean> =>
  new Promise((settle) => {
    const socket = connect(path);
    socket.on("connect", () => {
      socket.destroy();
      settle(false);
    });
    socket.on("error", (error: NodeJS.ErrnoException) =>
      settle(error.code === "ECONNREFUSED" || error.code === "ENOENT"),
    );
  });

/**
 * Whether the desktop session that these variables belong to is over. The next one may have a display of the same name,
 * but some have a new key to it then. Nothing is said of displays on other computers.
 */
export async function hasSessionEnded(env: NodeJS.ProcessEnv): Promise<boolean> {
  const { DISPLAY = "", WAYLAND_DISPLAY, XDG_RUNTIME_DIR = "", XAUTHORITY } = env;
  if (XAUTHORITY && !existsSync(XAUTHORITY)) return true;
  const number = /^(?:unix)?:(\d+)/.exec(DISPLAY)?.[1];
  const sockets = [
    ...(number ? [`/tmp/.X11-unix/X${number}`] : []),
    ...(WAYLAND_DISPLAY ? [resolve(XDG_RUNTIME_DIR, WAYLAND_DISPLAY)] : []),
  ];
  return (await Promise.all(sockets.map(hasNoListener))).includes(true);
}
