import { z } from "zod";
import { mayRead } from "../channels/channel-access";
import { messageById } from "../channels/messages";
import type { Api } from "../core/api";
import { hashOfKey, sameText } from "../core/passwords";
import { type Records, recordsOf } from "../core/records";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Connector } from "../tools/connectors";
import { boardRoutes } from "./board-api";
import type { BoardEvent } from "./boards";
import type { Task } from "./task";

const everyBoard = "00000000-0000-0000-0000-000000000000";

interface BoardAlertLink {
  /** The board's. */
  id: string;
  qor_channel: string;
  channelId: string;
  connectorId: string;
  notify_on: Record<BoardEvent, boolean>;
}

export const boardAlertLinks = (store: Store): Records<BoardAlertLink> => recordsOf(store, "board_alert_link");

const webhook = /\/api\/channels\/webhook\/([^/?]+)\/([^/?]+)\?token=([\w-]+)$/;

/** What stands in the channel for a task. Pages open the task that the address names, wherever it leads. */
const cardOf = (title: string, url: string, { status }: Task, text: string) => [
  { type: "header", text: title, url },
  {
    ...{ type: "context" },
    elements: [
      { type: "status", status: "new", text: status.replace("_", " ") },
      { type: "sep" },
      { type: "text", text },
    ],
  },
];

/** Boards tell channels of their tasks, through a connector of the channel. */
export function registerBoardAlerts(api: Api, engine: Engine): void {
  const { boards, channels, connectors, store } = engine;
  const on = boardRoutes(api, engine.keys);
  const links = boardAlertLinks(store);
  /** The message of each task in a channel, under which its later alerts stand. */
  const threads = recordsOf<{ id: string; messageId: string }>(store, "board_alert_thread");
  /** Nothing leads from a board any more once the connector is deleted, or the channel with it. */
  const connectorOf = (link: BoardAlertLink | undefined) =>
    link && channels.byId(link.channelId)?.status === "active"
      ? connectors.find(link.channelId, link.connectorId)
      : undefined;

  on("GET /api/crewline/qor-channel-links", ({ person }) =>
    links
      .list()
      .filter(connectorOf)
      .map(({ id, qor_channel, channelId, notify_on }) => {
        const channel = channels.byId(channelId);
        // That there is such a private channel is nobody else's business.
        const isKnown = channel && mayRead(engine, person, channel);
        return { board_id: id, qor_channel: isKnown ? qor_channel : null, notify_on };
      }),
  );

  on("PUT /api/crewline/qor-channel-links/:id", ({ person, params, body }) => {
    const { webhook_url, notify_on } = body({
      webhook_url: z.string().max(2000),
      notify_on: z.object({
        create: z.boolean().default(false),
        status: z.boolean().default(true),
        comment: z.boolean().default(false),
      }),
    });
    if (params.id !== everyBoard && !boards.boards.get(params.id)) throw notFound("board");
    const [, channelId = "", connectorId = "", token = ""] = webhook.exec(webhook_url) ?? [];
    const connector = connectors.find(channelId, connectorId);
    const channel = channels.byId(channelId);
    const isKnown = connector?.token_hash && sameText(hashOfKey(token), connector.token_hash);
    if (!isKnown || !channel) throw new Refusal(400, "This is no address of a channel here.");
    const before = links.get(params.id);
    if (before && connectorOf(before) && before.channelId !== channelId && person.role !== "admin")
      throw notAllowed("Only system admins can move a board's alerts to another channel.");
    links.put("", { id: params.id, qor_channel: channel.slug, channelId, connectorId, notify_on });
  });

  on("DELETE /api/crewline/qor-channel-links/:id", ({ person, params }) => {
    const link = links.get(params.id);
    if (!link) throw notFound("link");
    // Else anybody could move the alerts, by ending them first.
    if (channels.byId(link.channelId) && !channels.member(link.channelId, person.id) && person.role !== "admin")
      throw notAllowed("Only members of the channel that gets a board's alerts can end them.");
    links.remove(link.id);
  });

  const tell = (connector: Connector, task: Task, text: string): void => {
    const channel = channels.byId(connector.channel_id);
    if (channel?.status !== "active") return;
    const id = `${channel.id}.${task.id}`;
    // Somebody may have deleted it: the task gets a new one then.
    const thread = messageById(store, threads.get(id)?.messageId ?? "");
    const title = `${task.taskKey} ${task.title}`;
    const body = { source: "Crewline", event: "task", message: thread ? text : `${title}\n\n${text}` };
    const message = connectors.receive(
      connector,
      channel,
      body,
      thread
        ? { parentId: thread.id }
        : { blocks: cardOf(title, `${engine.addresses.http}/?task=${task.id}`, task, text) },
    );
    if (!thread && message) threads.put("", { id, messageId: message.id });
  };

  boards.listeners.add((task, event, text) => {
    // A channel may have both the board and all boards.
    const told = new Set<string>();
    for (const link of [links.get(task.boardId ?? ""), links.get(everyBoard)]) {
      const connector = link?.notify_on[event] ? connectorOf(link) : undefined;
      if (!connector?.enabled || told.has(connector.channel_id)) continue;
      told.add(connector.channel_id);
      // A channel that takes no message must not undo what was done on the board.
      store.along(() => tell(connector, task, text));
    }
  });
}
