import { z } from "zod";
import type { Api } from "../core/api";
import { Refusal } from "../core/refusal";
import { Tickets } from "../core/tickets";
import { isExpired } from "../core/tokens";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

const COOKIE = /(?:^|;\s*)qor_app_token=([^;]+)/;
const CODE_SECONDS = 60;

/** Tells a tool who its visitor is, by a code that is good once. */
export class ToolSignIns {
  /** The tools to which somebody may be sent back, by their origins. */
  readonly tools = new Map<string, string>();
  private readonly codes = new Tickets<string>(CODE_SECONDS);

  issue(name: string): string {
    return this.codes.issue(name);
  }

  nameOf(code: string): string | null {
    return this.codes.use(code);
  }
}

/** Whom a tool's token stands for. One that was made for another tool is as good as none: that one could pass it on. */
export function visitorOf({ tokens, people }: Engine, text: string, tool: string): Person | undefined {
  const token = tokens.read(text);
  const isMeant = token?.kind === "app" && token.aud === tool && !isExpired(token);
  const person = isMeant ? people.byId(token.sub) : undefined;
  return person?.status === "active" ? person : undefined;
}

/** Tools that sign nobody in by themselves send their visitors here. The client has left word of who they are. */
export function registerToolSignIn(api: Api, engine: Engine): void {
  const { toolSignIns } = engine;
  api.open("GET /api/auth/tools/authorize", ({ query, request, reply }) => {
    const short = z.string().max(2000);
    const { redirect_uri, state } = query({ redirect_uri: short, state: short.default("") });
    // Compared as it was sent: to read a long host name in foreign letters as an address takes its time.
    const [, tool] = [...toolSignIns.tools].find(([origin]) => redirect_uri.startsWith(`${origin}/`)) ?? [];
    if (!tool) throw new Refusal(400, "This tool is not known here.");
    const back = new URL(redirect_uri);
    const person = visitorOf(engine, COOKIE.exec(request.headers.cookie ?? "")?.[1] ?? "", tool);
    back.searchParams.set("state", state);
    if (person) back.searchParams.set("code", toolSignIns.issue(person.name));
    else back.searchParams.set("error", "login_required");
    return reply.redirect(back.href);
  });
}
