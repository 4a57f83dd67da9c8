import type { Author } from "../channels/activity-log";
import { isChannelAdmin } from "../channels/channel-access";
import type { ChannelEvent } from "../channels/channel-events";
import type { Channel } from "../channels/channels";
import { type Message, messageById } from "../channels/messages";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { channelSettings, currentConfig, saveConfig } from "./configuration";
import { entryFor, memoryRecords, type NewMemory, pruneMemory, saveMemory } from "./memory-routes";

const kinds: { when: RegExp; category: NewMemory["category"]; importance: number }[] = [
  {
    when: /^(?:so |then )?we(?:'ve|’ve| have)?(?: all)? (?:decided|agreed)\b[,:]?\s*(?:that |on |to )?(.+)/i,
    ...{ category: "decisions", importance: 7 },
  },
  { when: /^((?:from now on|always|never)\b(?! mind\b).+)/i, category: "rules", importance: 8 },
  { when: /^(i (?:prefer|would rather)\b.+)/i, category: "preferences", importance: 5 },
  {
    when: /^(?:remember|note|for the record|fyi)\b[,:]?\s*(?:that )?(.+)/i,
    ...{ category: "knowledge", importance: 5 },
  },
];

/** Each is stored and shown by itself. */
const mostNotes = 10;

const isWordy = (text: string) => text.split(/\s+/).length >= 3;

/** What a message says that is worth remembering. Quotes and code are somebody else's words. */
export function notesIn(text: string): NewMemory[] {
  const own = text.replace(/```[\s\S]*?(```|$)/g, "\n").replace(/^>.*$/gm, "");
  const notes = own.split(/(?<=[.!?])\s+|\n+/).flatMap((sentence) => {
    for (const { when, category, importance } of kinds) {
      const said = when.exec(sentence.trim())?.[1]?.trim();
      if (!said || !isWordy(said)) continue;
      const content = said.charAt(0).toUpperCase() + said.slice(1, 2000);
      const key = content
        .split(/\s+/)
        .slice(0, 6)
        .join(" ")
        .replace(/[.,:;!?]+$/, "");
      return { category, key: key.slice(0, 100), content, importance };
    }
    return [];
  });
  return notes.slice(0, mostNotes);
}

const heading = "## Said in the channel";

/** Adds a rule to what all agents of the channel are told, unless it stands there. */
function tellAgents(engine: Engine, channel: Channel, rule: string, by: string, author: Author): void {
  const content = currentConfig(engine.store, channel, "CLAUDE.md")?.content.trimEnd() ?? "";
  if (content.includes(rule)) return;
  const place = content.includes(heading) ? "\n" : `${content && "\n\n"}${heading}\n\n`;
  saveConfig(engine, channel, "CLAUDE.md", {
    ...{ content: `${content}${place}- ${rule}\n`, summary: `What ${by} said`, author },
  });
}

/** Lets a channel's agents write down what people say there, as far as the channel wants it. */
export function takeNotes(engine: Engine, channel: Channel, event: ChannelEvent): void {
  if (event.name !== "post_message" || event.by !== "user" || channel.type === "dm") return;
  const { store, channels, agents, people } = engine;
  const settings = channelSettings(store, channel.id);
  if (!settings.memory_auto_update && !settings.config_auto_evolve) return;
  const message: Message | undefined = messageById(store, event.messageId ?? "");
  const writer = channels.members(channel.id, "agent").find(({ slug }) => agents.findUsable(slug));
  if (!message || !writer) return;
  const author: Author = { id: writer.member_id, type: "agent", name: writer.name };
  const person = people.byId(message.author_id);
  // Only who may change the instructions can have them changed.
  const mayInstruct = person && (person.role === "admin" || isChannelAdmin(engine, person, channel));
  let isPruned = false;
  /** What people wrote down is not pushed out either. */
  const hasRoom = () => {
    const isFull = () => memoryRecords(store).count(channel.id) >= settings.memory_max_entries;
    if (isFull() && !isPruned) pruneMemory(engine, channel);
    isPruned = true;
    return !isFull();
  };
  for (const note of notesIn(message.content)) {
    if (note.category === "rules" && settings.config_auto_evolve && mayInstruct)
      tellAgents(engine, channel, note.content, message.author_name, author);
    else if (settings.memory_auto_update && mayNote(store, channel, note, hasRoom))
      saveMemory(engine, channel, note, author);
  }
}

/** What people wrote down themselves is never written over by what agents overhear. */
function mayNote(store: Store, channel: Channel, note: NewMemory, hasRoom: () => boolean): boolean {
  const known = entryFor(store, channel, note);
  return known ? known.updated_by_type !== "user" : hasRoom();
}
