import { createHmac, timingSafeEqual } from "node:crypto";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { z } from "zod";
import { readText } from "./small-server";

/**
 * An agent that lives outside of every workspace, written from `docs/integrating-your-harness-with-qor-channels.md` alone.
 * It speaks with nothing of the engine's, so that it finds out when the two no longer agree.
 */
export interface GuestAgent {
  /** Where it wants to be called. */
  url: string;
  /** What it was sent, with its event's name first. */
  heard: string[];
  /** Sends an answer as it would for a mention that it got; gives the workspace's response. */
  answer(mention: Mention, text: string): Promise<{ status: number; body: unknown }>;
  /** The mentions that it has taken. */
  mentions: Mention[];
  close(): Promise<void>;
}

const mentionBody = z.object({
  event: z.literal("mention"),
  run_id: z.string(),
  agent: z.object({ id: z.string() }),
  message: z.object({ author: z.string(), text: z.string() }),
  reply: z.object({ url: z.string() }),
});
export type Mention = z.infer<typeof mentionBody>;

const sign = (secret: string, timestamp: string, body: string): string =>
  `sha256=${createHmac("sha256", secret).update(`${timestamp}.${body}`).digest("hex")}`;

export interface GuestAgentOptions {
  port: number;
  certificate: { key: string; cert: string };
  /** The secret that was shown when the agent was invited. */
  secretOf(agentId: string): string | null;
  /** What it says; null to keep silent. */
  reply(mention: Mention): string | null;
}

export async function startGuestAgent(options: GuestAgentOptions): Promise<GuestAgent> {
  const heard: string[] = [];
  const mentions: Mention[] = [];

  const answer = async ({ run_id, reply, agent }: Mention, text: string) => {
    const body = JSON.stringify({ run_id, text });
    const timestamp = String(Math.floor(Date.now() / 1000));
    const signature = sign(options.secretOf(agent.id) ?? "", timestamp, body);
    const response = await fetch(reply.url, {
      method: "POST",
      headers: {
        "Content-Type": "application/json",
        "X-Webhook-Timestamp": timestamp,
        "X-Webhook-Signature": signature,
      },
      body,
    });
    return { status: response.status, body: (await response.json()) as unknown };
  };

  const isGenuine = (headers: Record<string, unknown>, body: string) => {
    const agent = z.object({ agent: z.object({ id: z.string() }) }).safeParse(JSON.parse(body));
    const secret = agent.success ? options.secretOf(agent.data.agent.id) : null;
    const timestamp = String(headers["x-webhook-timestamp"] ?? "");
    const given = Buffer.from(String(headers["x-webhook-signature"] ?? ""));
    const expected = Buffer.from(sign(secret ?? "", timestamp, body));
    const isFresh = Math.abs(Date.now() / 1000 - Number(timestamp)) < 300;
    return secret !== null && isFresh && given.length === expected.length && timingSafeEqual(given, expected);
  };

  const server = createServer(options.certificate, async (request, response) => {
    try {
      const body = await readText(request);
      if (!isGenuine(request.headers, body)) return void response.writeHead(401).end();
      response.writeHead(202).end();
      const { data: mention } = mentionBody.safeParse(JSON.parse(body));
      heard.push(mention ? `mention: ${mention.message.text}` : "test");
      if (!mention) return;
      mentions.push(mention);
      const text = options.reply(mention);
      if (text !== null) await answer(mention, text);
    } catch {
      // A request that cannot be read, or a workspace that has ended.
      if (!response.headersSent) response.writeHead(400);
      response.end();
    }
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port, "127.0.0.1", resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    url: `https://127.0.0.1:${port}/hook`,
    heard,
    mentions,
    answer,
    close: () =>
      new Promise((resolve) => {
        server.closeAllConnections();
        server.close(() => resolve());
      }),
  };
}

/** What the vineyard's own agent of the sample knows. */
export function guestWords({ message }: Mention): string {
  const text = message.text.toLowerCase();
  if (/spray|copper|sulphur/.test(text))
    return "The north slope was sprayed with **copper** twelve days ago. The next round is due before the rain.";
  if (/vine|row|grape|riesling/.test(text))
    return "Rows 1 to 18 are Riesling, planted in 1994. Rows 19 to 26 are Elbling, and the oldest vines stand there.";
  return "I know which vines stand where, and what they were sprayed with. Ask me about a row.";
}
