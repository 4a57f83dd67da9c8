/*
 * Checks what a messenger delivers against the bot's secret and the update schema, then takes it
 * down one of three paths: a /link command, a reply to a run's card, or a post in the joined
 * channel. Copies is asked before any of them, so a delivery already recorded there changes
 * nothing. A post is recorded with its message and room, which lets later replies find their
 * thread, and may then set the bot's agent to work.
 */
import { quotedText } from "../agents/quoted-text";
import type { Author } from "../channels/activity-log";
import type { Channel } from "../channels/channels";
import { type Message, messageById } from "../channels/messages";
import { mentionedNames, postMessage } from "../channels/post-message";
import { sectionsOf } from "../channels/sections-of";
import type { Api, Asked } from "../core/api";
import { Refusal, signedOut } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Bot, MessengerKey, Room } from "./bridges";
import { type Update, update } from "./messenger";

/** Where a messenger delivers. It shows the secret that it was given; nobody else is heard. */
export function registerArrivals(api: Api, engine: Engine, messenger: MessengerKey): void {
  // The header may be missing or a list, so only a plain string gets as far as `knows`. An unknown
  // bot and a wrong secret get the same refusal.
  const botOf = ({ params, request }: Asked<"/:bot">): Bot => {
    const bot = engine.bridges.bots.get(params.bot, messenger);
    const secret = request.headers["x-webhook-secret"];
    if (!bot || typeof secret !== "string" || !engine.bridges.knows(bot, secret)) throw signedOut();
    return bot;
  };
  api.program(`POST /api/connectors/${messenger}/:bot/updates`, botOf, ({ body }, bot) => {
    const written = body(update.shape);
    if (written.text) takeIn(engine, bot, written);
    return {};
  });
}

/** Posts what was written in a messenger, each thing once however often it is delivered. */
function takeIn(engine: Engine, bot: Bot, written: Update): void {
  const { store, bridges, channels } = engine;
  store.write(() => {
    if (bridges.copies.has(bot, written.id)) return;
    const [command, code] = /^(?:@\S+\s+)?\/link(?:@\S+)?(?:\s+(\S+))?(?=\s|$)/i.exec(written.text) ?? [];
    // A code is as good as a password: it never gets into a channel.
    if (command) return answerLink(engine, bot, written, code ?? "");
    const writer = writerOf(engine, bot, written);
    // A card's reply is taken even when its writer may not guide the run, so it can't fall through
    // into a channel. It is kept without a message id, only to stop a repeat.
    if (bridges.runCards.take(bot, written, writer)) return bridges.copies.keep(bot, written.id);
    const room = bridges.rooms.list().find((one) => one.bot_id === bot.id && one.outside_id === written.room);
    const channel = room && channels.byId(room.channel_id);
    if (!channel || room.direction === "out") return;
    // Somebody known here who is not in this channel is treated like a stranger: the post then
    // comes from the bot, with their name in the text.
    const member = writer && channels.member(channel.id, writer.id) ? writer : undefined;
    const message = postOrDrop(engine, bot, written, channel, member);
    if (!message) return;
    bridges.copies.keep(bot, written.id, message.id, room);
    callAgent(engine, bot, room, channel, written, message);
  });
}

function answerLink({ bridges, people }: Engine, bot: Bot, written: Update, code: string): void {
  // Recorded before the code is tried, since a code works once and a repeated delivery would be
  // answered as wrong.
  bridges.copies.keep(bot, written.id);
  const person = people.byId(bridges.accounts.link(code, bot.id, written.author.id) ?? "");
  const text = person
    ? `Linked. What you write here is posted as ${person.name}.`
    : "This code is wrong or has run out. Ask for a new one in Tamberlyn.";
  bridges.reply(bot, written, text);
}

/** The person here who wrote it, where that is known. */
function writerOf({ bridges, people }: Engine, { messenger }: Bot, { author }: Update): Person | undefined {
  const person =
    messenger === "slack" ? people.byEmail(author.id) : people.byId(bridges.accounts.userOf(author.id) ?? "");
  // A Telegram account was tied to its person by a code. A Slack one is matched by email alone, so
  // it also needs `slack_linked_at`.
  const isKnown = messenger === "telegram" || person?.slack_linked_at;
  return isKnown && person?.status === "active" ? person : undefined;
}

/** Nothing for a channel that takes no messages any more: the messenger would try for ever. */
function postOrDrop(
  engine: Engine,
  bot: Bot,
  written: Update,
  channel: Channel,
  person: Person | undefined,
): Message | undefined {
  // The Outbox skips messages that carry `bridge`. Without it, a post under a person's own name
  // would be sent back to the room it came from.
  const origin = { bridge: bot.messenger, event: bot.messenger };
  const root = written.thread && messageById(engine.store, engine.bridges.copies.inChannel(bot, written.thread) ?? "");
  // Threads are one level deep: a reply to m2, itself a reply to m1, hangs on m1. A thread from
  // another channel is ignored and the post stands by itself.
  const parentId = root && root.channel_id === channel.id ? (root.parent_id ?? root.id) : null;
  const content = person ? written.text : `**${written.author.name || "Somebody"}**: ${written.text}`;
  const author: Author = person
    ? { id: person.id, type: "user", name: person.name }
    : { id: bot.id, type: "system", name: bot.name };
  const metadata = person
    ? { ...origin, source: bot.messenger }
    : { ...origin, source: "webhook", blocks: sectionsOf(content) };
  try {
    return postMessage(engine, { channel, author, content, parentId, metadata });
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/** Lets the bot's agent answer whoever names the bot or it. A person of this workspace calls agents by themselves. */
function callAgent(engine: Engine, bot: Bot, room: Room, channel: Channel, written: Update, message: Message): void {
  const { turns, bridges } = engine;
  const agent = bridges.agentOf(bot, room);
  if (agent?.status !== "active") return;
  const names = mentionedNames(written.text);
  // A linked person's post calls the agent here only by naming the bot; the agent's slug counts
  // only in posts made as the bot.
  const isNamed = names.has(bot.account.toLowerCase()) || (message.author_type === "system" && names.has(agent.slug));
  if (!isNamed || !turns.answers(channel, agent, message.author_id)) return;
  const text = `${written.author.name || "Somebody"} wrote this in ${bridges.messengerOf(bot).name}:\n\n${quotedText(written.text)}`;
  turns.call(channel, agent, message, text);
}
