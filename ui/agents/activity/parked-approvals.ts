/** Something in a channel that waits for a person: an approval, a question, or a permission request. */
export interface ParkEntry {
  key: string;
  /** Absent when nobody knows which agent waits. */
  agentSlug?: string;
  /** When it was asked; until that is known, when this page heard of it. */
  since: number;
}

export interface ParkedApproval {
  approvalId: string;
  agentSlug?: string | null;
}

const APPROVAL = "park:";
const QUESTION = "ask:";
const NONE: readonly ParkEntry[] = [];

export const parkKey = (approvalId: string): string => APPROVAL + approvalId;
export const questionParkKey = (requestId: string): string => QUESTION + requestId;

export const parkedApprovalIds = (entries: readonly ParkEntry[]): string[] =>
  entries.flatMap(({ key }) => (key.startsWith(APPROVAL) ? key.slice(APPROVAL.length) : []));

export const hasParkedQuestionFor = (entries: readonly ParkEntry[], agentSlug: string): boolean =>
  entries.some((entry) => entry.key.startsWith(QUESTION) && entry.agentSlug === agentSlug);

export const hasParkedApprovalFor = (entries: readonly ParkEntry[], agentSlug: string): boolean =>
  entries.some((entry) => !entry.agentSlug || entry.agentSlug === agentSlug);

/** What waits, by channel. Each change tells whether there is something new. */
export class ParkedApprovals {
  private readonly channels = new Map<string, readonly ParkEntry[]>();

  inChannel(slug: string): readonly ParkEntry[] {
    return this.channels.get(slug) ?? NONE;
  }

  set(slug: string, key: string, on: boolean, agentSlug?: string, since = Date.now()): boolean {
    const entries = this.inChannel(slug);
    const known = entries.find((entry) => entry.key === key);
    if (!on) return known !== undefined && this.put(slug, entries.toSpliced(entries.indexOf(known), 1));
    if (!known) return this.put(slug, [...entries, { key, agentSlug, since }]);
    return since < known.since && this.put(slug, entries.with(entries.indexOf(known), { ...known, since }));
  }

  /** The channel's approvals are now these; its permission requests stay. */
  sync(slug: string, approvals: readonly ParkedApproval[]): boolean {
    const waiting = new Map(
      approvals.map(({ approvalId, agentSlug }) => [parkKey(approvalId), agentSlug ?? undefined]),
    );
    const entries = this.inChannel(slug);
    const left = entries.filter(({ key }) => !key.startsWith(APPROVAL) || waiting.has(key));
    for (const { key } of left) waiting.delete(key);
    if (left.length === entries.length && waiting.size === 0) return false;
    return this.put(slug, [
      ...left,
      ...Array.from(waiting, ([key, agentSlug]) => ({ key, agentSlug, since: Date.now() })),
    ]);
  }

  clear(slug?: string): boolean {
    if (slug !== undefined) return this.channels.delete(slug);
    const had = this.channels.size > 0;
    this.channels.clear();
    return had;
  }

  private put(slug: string, entries: readonly ParkEntry[]): boolean {
    if (entries.length) this.channels.set(slug, entries);
    else this.channels.delete(slug);
    return true;
  }
}
