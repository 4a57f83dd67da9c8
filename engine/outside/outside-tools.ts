/*
 * Starts local servers that play the outside tools, all at once, and gathers their addresses. Each
 * entry of `starts` ties one tool to what it needs from the engine, such as the shared password, a
 * lookup of names or the certificate. The wiki and the guest also write back to the engine, but
 * only after they have started, because their origin contains the port they really got. A tool
 * that can't start is left out of both `urls` and `close`, and the others carry on.
 */
import { PRODUCTION_MAIL_DOMAIN } from "../../src/shared/origins";
import { visitorOf } from "../account/tool-sign-in";
import type { MessengerKey } from "../bridges/bridges";
import type { Certificate } from "../core/certificate";
import type { Engine } from "../engine";
import { guestWords, startGuestAgent } from "./guest-agent";
import { startMessenger } from "./messenger";
import { startHestomar, startMailbox } from "./services";
import type { SmallServer } from "./small-server";
import { startLoomcart, startN8n, startSkarvel, startWiki } from "./tool-pages";

/** Where the client looks for each when nothing else is entered; the messengers are the engine's own to find. */
export const USUAL_TOOL_PORTS = {
  skarvel: 7412,
  n8n: 5678,
  loomcart: 3010,
  wiki: 7413,
  mailbox: 7414,
  hestomar: 3456,
  guest: 7415,
  telegram: 7416,
  slack: 7417,
};

export type OutsideTool = keyof typeof USUAL_TOOL_PORTS;
/**
 * A tool that is missing here is not started at all. Port 0 does count as a port.
 */
export type ToolPorts = { [Tool in OutsideTool]?: number };

/** Starts those that have a port. One that is in use belongs to the real tool, which then serves by itself. */
export async function startOutsideTools(engine: Engine, ports: ToolPorts, certificate: Certificate) {
  const { password } = engine.secrets;
  const nameOf = (token: string) => visitorOf(engine, token, "dev.tamberlyn.skarvel")?.name ?? null;
  const { bridges } = engine;
  // Unlike the other tools, a messenger that can't have its port tries again at 0, where the
  // system picks a free one, so its address must be read from `urls`. The patience shrinks with
  // the engine's speed: at a speed of 10 it is 200 ms.
  const messenger = (key: MessengerKey) => (port: number) => {
    const { name } = bridges.messengers[key];
    const rooms = () => bridges.roomNames(key);
    const start = (at: number) =>
      startMessenger(at, { name, secret: password, rooms, patienceMs: 2000 / engine.speed });
    return start(port).catch(() => start(0));
  };
  const starts: { [Tool in OutsideTool]: (port: number) => Promise<SmallServer> } = {
    skarvel: (port) => startSkarvel(port, nameOf),
    n8n: startN8n,
    loomcart: (port) => startLoomcart(port, password, { id: "shop", password }),
    wiki: async (port) => {
      const { addresses, toolSignIns } = engine;
      const wiki = await startWiki(port, `${addresses.http}/api/auth/tools/authorize`, (code) =>
        toolSignIns.nameOf(code),
      );
      // Needs the running server: with port 0 the origin is unknown before.
      toolSignIns.tools.set(new URL(wiki.url).origin, "dev.tamberlyn.wiki");
      return wiki;
    },
    mailbox: (port) => startMailbox(port, password, PRODUCTION_MAIL_DOMAIN),
    hestomar: (port) => startHestomar(port, password),
    guest: async (port) => {
      const guest = await startGuestAgent({
        port,
        certificate,
        secretOf: (id) => engine.externalAgents.secretOf(id),
        reply: guestWords,
      });
      engine.letThrough.push(new URL(guest.url).origin);
      return guest;
    },
    telegram: messenger("telegram"),
    slack: messenger("slack"),
  };
  const urls: { [Tool in OutsideTool]?: string } = {};
  const running: SmallServer[] = [];
  const start = async (tool: OutsideTool) => {
    const port = ports[tool];
    const server = port === undefined ? null : await starts[tool](port).catch(() => null);
    if (!server) return;
    running.push(server);
    urls[tool] = server.url;
  };
  // `Object.keys` gives plain strings; the filter drops none of them and only narrows their type.
  await Promise.all(
    Object.keys(starts)
      .filter((name): name is OutsideTool => name in starts)
      .map(start),
  );
  return { urls, close: () => Promise.all(running.map((server) => server.close())) };
}
