/** Every kind of place that can be opened, with what says which one it is. */
export interface PlaceFields {
  /** At a message, or with a thread beside it, where one is named. */
  channel: { slug: string; messageId?: string | null; threadRootId?: string | null };
  /** A channel record as the engine gives it: the lists may not have it yet. */
  "direct-message": { dm: { slug: string } };
  /** With an agent. An id that no conversation has begins a new one: `agentChat`. */
  conversation: { slug: string; conversationId: string; messageId?: string | null };
  project: { agentId: string; projectId: string; tab: "conversations" | "code" };
  /** An installed app's own view. */
  app: { appId: string };
  /** Where an app is tied to the server at this address. */
  "app-connection": { appId: string; url: string };
  activity: object;
  /** The activity's tab of followed threads. */
  threads: object;
  /** What is half written in any conversation. */
  drafts: object;
  /** The task boards. The shell hears of them when a task is opened, which the boards then take. */
  boards: { taskId?: string | null };
  task: { id: string };
  run: { id: string | null | undefined };
  approval: { id?: string };
  /** A file that a run has left, in a viewer over any screen. */
  deliverable: { id: string };
  /** All missions, where none is named. */
  mission: { id?: string };
  /** All recurring tasks; one of them; or the form for a new one. */
  scheduled: { id?: string; isNew?: boolean };
  "agent-draft": { id?: string };
  library: { view?: string; provider?: string };
  "app-builder": object;
  later: object;
  files: object;
  "people-directory": object;
  "channel-directory": object;
  /** A page of the console, or any other that has no more to it than its address. */
  page: { path: string };
}

export type PlaceKind = keyof PlaceFields;

export type PlaceOf<Kind extends PlaceKind> = { [K in Kind]: { kind: K } & PlaceFields[K] }[Kind];
export type Place = PlaceOf<PlaceKind>;
