export interface SampleFile {
  name: string;
  type: string;
  content: string | Buffer;
  width?: number;
  height?: number;
}

export interface SampleMessage {
  /** A person's key, an agent's slug, or the name of whatever else writes. */
  by: string;
  /** "5d 09:14" is five days before the first start at that time of day, "28m" is 28 minutes before it. */
  at: string;
  /** "{3d}" becomes the name of the day three days ago. */
  text: string;
  /** "🙏 ines wim, 👀 jonas" */
  reactions?: string;
  replies?: SampleMessage[];
  /** A reply that also stands in the channel. */
  broadcast?: true;
  pinnedBy?: string;
  file?: SampleFile;
  metadata?: Record<string, unknown>;
}

export interface SampleChannel {
  slug: string;
  topic: string;
  isPrivate?: true;
  /** Keys of people and slugs of agents; the first one is the channel's admin. */
  members: string[];
  /** How many messages the first person has not read yet. */
  unread: number;
  messages: SampleMessage[];
}

export const say = (
  by: string,
  at: string,
  text: string,
  more: Omit<SampleMessage, "by" | "at" | "text"> = {},
): SampleMessage => ({ by, at, text, ...more });
