import { messageOf } from "../../src/shared/message-of";
import { sameText } from "../core/passwords";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import { Copies } from "./copies";
import { LinkedAccounts } from "./linked-accounts";
import { type Account, Messenger, type Update } from "./messenger";
import { Outbox } from "./outbox";
import { RunCards } from "./run-cards";

export type MessengerKey = "telegram" | "slack";

/** What speaks for the workspace in a messenger. */
export interface Bot {
  id: string;
  messenger: MessengerKey;
  /** Its account there: a bot's user name, or the id of a workspace. */
  account: string;
  /** What people read. */
  name: string;
  /** Who answers in its name. */
  agent_id: string | null;
  /** Sealed: the engine signs in with it. */
  token: string;
  /** Sealed: the messenger shows it with all that it delivers. */
  secret: string;
  /** Whether the messenger was told to deliver here. */
  is_connected: boolean;
}

/** A room of a messenger that is joined to a channel. */
export interface Room {
  id: string;
  bot_id: string;
  channel_id: string;
  outside_id: string;
  outside_name: string | null;
  /** Who answers there, where it is not the bot's agent. */
  agent_id: string | null;
  direction: "both" | "in" | "out";
  created_at: string;
}

/** The bots that speak for the workspace in messengers, and the channels that are joined to rooms there. */
export class Bridges {
  readonly messengers = { telegram: new Messenger("Telegram"), slack: new Messenger("Slack") };
  /** By their messengers. */
  readonly bots: Records<Bot>;
  /** By their channels. */
  readonly rooms: Records<Room>;
  readonly accounts: LinkedAccounts;
  readonly copies: Copies;
  readonly outbox: Outbox;
  readonly runCards: RunCards;

  constructor(private readonly engine: Engine) {
    this.bots = recordsOf(engine.store, "bridge_bot");
    this.rooms = recordsOf(engine.store, "bridge_room");
    this.accounts = new LinkedAccounts(engine.store);
    this.copies = new Copies(engine.store);
    this.outbox = new Outbox(engine);
    this.runCards = new RunCards(engine);
  }

  accountOf({ account, token }: Bot): Account {
    return { name: account, token: this.engine.sealed.open(token) ?? "" };
  }

  messengerOf = ({ messenger }: Bot): Messenger => this.messengers[messenger];

  agentOf(bot: Bot, room?: Room): Agent | undefined {
    const agent = this.engine.agents.find(room?.agent_id ?? bot.agent_id ?? "");
    return agent?.status === "archived" ? undefined : agent;
  }

  /** Where the bot's messenger is to deliver. */
  addressOf = ({ messenger, id }: Bot): string =>
    `${this.engine.addresses.http}/api/connectors/${messenger}/${id}/updates`;

  async connect(bot: Bot): Promise<void> {
    const secret = this.engine.sealed.open(bot.secret) ?? "";
    await this.messengerOf(bot).connect(this.accountOf(bot), this.addressOf(bot), secret);
    // Somebody may have installed it anew with another token meanwhile.
    const current = this.bots.get(bot.id) ?? bot;
    this.bots.put(bot.messenger, { ...current, is_connected: true });
  }

  /** Takes the messengers' addresses, and tells them where this engine listens now: it may be another port than before. */
  async begin(addresses: { [Key in MessengerKey]?: string }): Promise<void> {
    for (const key of ["telegram", "slack"] as const) this.messengers[key].address = addresses[key] ?? "";
    const connected = this.bots.list().filter(({ is_connected }) => is_connected);
    this.outbox.begin();
    await Promise.allSettled(connected.map((bot) => this.connect(bot)));
  }

  /** The rooms of a messenger that are joined to channels, by their ids there. */
  roomNames(messenger: MessengerKey): Map<string, string> {
    const rooms = this.rooms.list().filter((room) => this.bots.get(room.bot_id, messenger));
    return new Map(rooms.map(({ outside_id, outside_name }) => [outside_id, outside_name ?? ""]));
  }

  /** Writes to somebody alone, who has signed in through Slack. Nothing waits for it. */
  tellInSlack({ email, slack_linked_at }: Person, text: string): void {
    const bot = this.bots.list("slack")[0];
    if (!bot || !slack_linked_at) return;
    this.messengers.slack
      .send(this.accountOf(bot), { room: `@${email}`, text })
      .catch((error: unknown) => console.error("A message did not get to Slack:", messageOf(error)));
  }

  /** Answers what somebody wrote there. Tamberlyn shows as well what became of it, so nothing waits for this. */
  reply(bot: Bot, { room, id }: Update, text: string): void {
    this.engine.store.after(() => {
      this.messengerOf(bot)
        .send(this.accountOf(bot), { room, text, thread: id })
        .catch((error: unknown) => console.error("An answer was not sent:", messageOf(error)));
    });
  }

  /** Whether a delivery comes from the bot's messenger. */
  knows({ secret }: Bot, given: string): boolean {
    const expected = this.engine.sealed.open(secret);
    return Boolean(expected) && sameText(given, expected ?? "");
  }
}
