import { createHmac, timingSafeEqual } from "node:crypto";
import { z } from "zod";
import type { Certificate } from "../core/certificate";
import { largestBody, sentText } from "../core/server";
import { serveAll } from "./small-server";

/**
 * An agent that lives outside of every workspace, written from `docs/integrating-your-harness-with-qor-channels.md` alone.
 * Only its door is the engine's, so that it finds out when the two no longer agree.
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
  certificate: Certificate;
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

  const isGenuine = (headers: Record<string, unknown>, body: unknown, text: string) => {
    const agent = z.object({ agent: z.object({ id: z.string() }) }).safeParse(body);
    const secret = agent.success ? options.secretOf(agent.data.agent.id) : null;
    const timestamp = String(headers["x-webhook-timestamp"] ?? "");
    const given = Buffer.from(String(headers["x-webhook-signature"] ?? ""));
    const expected = Buffer.from(sign(secret ?? "", timestamp, text));
    const isFresh = Math.abs(Date.now() / 1000 - Number(timestamp)) < 300;
    return secret !== null && isFresh && given.length === expected.length && timingSafeEqual(given, expected);
  };

  const server = await serveAll(
    options.port,
    largestBody.ofProgram,
    async (request, reply) => {
      if (!isGenuine(request.headers, request.body, sentText(request))) return reply.code(401).send();
      await reply.code(202).send();
      const { data: mention } = mentionBody.safeParse(request.body);
      heard.push(mention ? `mention: ${mention.message.text}` : "test");
      if (!mention) return reply;
      mentions.push(mention);
      const text = options.reply(mention);
      // The workspace may have ended.
      if (text !== null) await answer(mention, text).catch(() => undefined);
      return reply;
    },
    options.certificate,
  );
  return { url: `${server.url}/hook`, heard, mentions, answer, close: server.close };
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
