import { setMaxListeners } from "node:events";
import { join } from "node:path";
import type { FastifyReply } from "fastify";
import { Guesses } from "./account/guesses";
import { ToolSignIns } from "./account/tool-sign-in";
import { ActionControl } from "./agents/action-control";
import type { AgentMind } from "./agents/agent-mind";
import { AgentTurns } from "./agents/agent-turns";
import { Grants } from "./agents/grants";
import { Boards } from "./boards/boards";
import { Decisions } from "./boards/decisions";
import { TaskWork } from "./boards/task-work";
import { Bridges } from "./bridges/bridges";
import { forgettingReplies } from "./channels/activity-log";
import { ChannelEvents } from "./channels/channel-events";
import { ChannelHub } from "./channels/channel-hub";
import { Channels } from "./channels/channels";
import { Chats } from "./chats/chats";
import { Conversations } from "./chats/conversations";
import { CloudBrowsers } from "./cloud-browser/cloud-browsers";
import { Figures } from "./console/figures";
import { Chores } from "./core/chores";
import { type EventStream, openEventStream } from "./core/event-stream";
import { Effort } from "./core/limits/effort";
import { OneByOne } from "./core/limits/one-by-one";
import { PersonAllowances } from "./core/limits/person-allowances";
import { OpenLines } from "./core/open-lines";
import { RequestKeys } from "./core/request-keys";
import { SealedTexts } from "./core/sealed-texts";
import { Searches } from "./core/searches";
import { readSecrets, type Secrets } from "./core/secrets";
import { Store } from "./core/store";
import { Tokens } from "./core/tokens";
import { ExternalAgents } from "./external-agents/external-agents";
import { Artifacts } from "./files/artifacts";
import { HostedTurns } from "./hosting/hosted-turns";
import { Missions } from "./missions/missions";
import { AgentAccess } from "./people/agent-access";
import { Agents } from "./people/agents";
import { renaming } from "./people/names";
import { People, type Person } from "./people/people";
import { AgentControl } from "./runs/agent-control";
import { Runs } from "./runs/runs";
import { ScheduledTasks } from "./schedules/scheduled-tasks";
import { Scheduler } from "./schedules/scheduler";
import { ChannelTaskWork } from "./tools/channel-task-work";
import { Connectors } from "./tools/connectors";
import { Lists } from "./tools/lists";
import { FlowRuns } from "./workflows/flow-runs";
import { keepFlowSchedules } from "./workflows/flow-schedules";
import { Flows } from "./workflows/flows";
import { Hooks } from "./workflows/hooks";

/** What the families share. */
export class Engine {
  readonly secrets: Secrets;
  readonly store: Store;
  readonly searches: Searches;
  readonly chores: Chores;
  /** Clears what Activity tells of the replies to a deleted message. */
  readonly forgetReplies: (rootId: string) => void;
  readonly keys: RequestKeys;
  readonly tokens: Tokens;
  readonly sealed: SealedTexts;
  readonly people: People;
  readonly effort = new Effort();
  /**
   * Where work for people begins when nobody asks for it any more, such as what an agent does after it has thought. Each
   * person has a line of their own, so that one for whom many agents work keeps only their own waiting.
   */
  readonly line = new OneByOne();
  /** Long texts: some fifty of the longest messages at once, and one each three seconds from then on. */
  readonly sending = new PersonAllowances(1200, 8);
  /**
   * Whatever somebody makes or changes, by whichever way. People never get there; a program that never stops would fill
   * any list within a minute, and everybody who looks at it would wait.
   */
  readonly changes = new PersonAllowances(2000, 5);
  /** Mebibytes of files: a gigabyte at once, and some more each hour, or one person would soon fill the disk for all. */
  readonly uploads = new PersonAllowances(1000, 0.2);
  readonly guesses = new Guesses();
  readonly toolSignIns = new ToolSignIns();
  readonly agents: Agents;
  readonly access: AgentAccess;
  readonly channels: Channels;
  readonly hub: ChannelHub;
  readonly channelEvents: ChannelEvents;
  readonly conversations: Conversations;
  readonly runs: Runs;
  readonly agentControl: AgentControl;
  readonly figures: Figures;
  readonly artifacts: Artifacts;
  readonly lists: Lists;
  readonly connectors: Connectors;
  readonly bridges: Bridges;
  readonly externalAgents: ExternalAgents;
  readonly boards: Boards;
  readonly decisions: Decisions;
  readonly actionControl: ActionControl;
  readonly grants: Grants;
  /** Agents that live on somebody's machine. */
  readonly hosted: HostedTurns;
  /** What answers in the agents' names. */
  readonly mind: AgentMind;
  /** Agents at work: in channels, in conversations and on tasks. */
  readonly turns: AgentTurns;
  /** Agents at work on the channels' own tasks. */
  readonly channelTaskWork: ChannelTaskWork;
  readonly chats: Chats;
  readonly cloudBrowsers: CloudBrowsers;
  readonly taskWork: TaskWork;
  readonly missions: Missions;
  readonly scheduler: Scheduler;
  readonly scheduledTasks: ScheduledTasks;
  readonly flows: Flows;
  readonly flowRuns: FlowRuns;
  readonly hooks: Hooks;
  readonly lines = new OpenLines();
  /** Where this engine can be reached; set once it listens. */
  readonly addresses = { http: "", https: "" };
  private readonly ending = new AbortController();
  /** Raised when the engine ends; tools that run by themselves go on until then. */
  readonly closing = this.ending.signal;

  constructor(
    folder: string,
    mind: AgentMind,
    /** How many times faster than life agents write and work. */
    readonly speed: number,
    /** Origins on this machine that connectors may call. */
    readonly letThrough: string[] = [],
    clockAhead = 0,
    hostPatienceMs?: number,
  ) {
    // Everything that waits for its time hears of the end.
    setMaxListeners(0, this.closing);
    this.secrets = readSecrets(folder);
    const file = join(folder, "engine.db");
    this.store = new Store(file);
    this.searches = new Searches(file, this.effort, this.closing);
    this.chores = new Chores(this.store, this.closing);
    this.forgetReplies = forgettingReplies(this.store, this.chores);
    this.keys = new RequestKeys(this.store);
    this.tokens = new Tokens(this.secrets.tokenKey);
    this.sealed = new SealedTexts(this.secrets.tokenKey);
    const rename = renaming(this.store, this.chores);
    this.people = new People(this.store, rename);
    this.agents = new Agents(this.store, rename);
    this.access = new AgentAccess(this.store);
    this.channels = new Channels(this.store);
    this.hub = new ChannelHub(this.store);
    this.channelEvents = new ChannelEvents(this.store);
    this.conversations = new Conversations(this.store, this.chores);
    this.scheduler = new Scheduler(this.store, clockAhead);
    this.runs = new Runs(this);
    this.agentControl = new AgentControl(this);
    this.figures = new Figures(this.store);
    this.artifacts = new Artifacts(this);
    this.lists = new Lists(this);
    this.connectors = new Connectors(this);
    this.bridges = new Bridges(this);
    this.externalAgents = new ExternalAgents(this);
    this.boards = new Boards(this);
    this.decisions = new Decisions(this);
    this.actionControl = new ActionControl(this.store);
    this.grants = new Grants(this.store, this.actionControl);
    this.hosted = new HostedTurns(this, mind, hostPatienceMs);
    this.mind = this.hosted;
    this.turns = new AgentTurns(this);
    this.channelTaskWork = new ChannelTaskWork(this);
    this.chats = new Chats(this);
    this.cloudBrowsers = new CloudBrowsers(this);
    this.taskWork = new TaskWork(this);
    this.scheduledTasks = new ScheduledTasks(this);
    this.missions = new Missions(this);
    this.flows = new Flows(this);
    this.flowRuns = new FlowRuns(this);
    this.hooks = new Hooks(this);
    keepFlowSchedules(this);
  }

  /** Opens a stream that has no end of its own. When it must end, it says so: the pages would take a plain end for a fault. */
  openLasting(reply: FastifyReply, person: Person | null): EventStream {
    const personId = person?.id ?? null;
    this.lines.refuseTooMany(personId);
    const stream = openEventStream(reply);
    stream.onClose(this.lines.add(personId, () => stream.end({ type: "heartbeat", reconnect: true })));
    return stream;
  }

  async close(): Promise<void> {
    this.scheduler.close();
    this.cloudBrowsers.close();
    this.ending.abort(new Error("the engine ends"));
    await Promise.all([
      this.turns.close(),
      this.chats.close(),
      this.taskWork.close(),
      this.hosted.close(),
      this.missions.work.close(),
      this.scheduledTasks.close(),
      this.flowRuns.close(),
      this.chores.close(),
      this.searches.close(),
    ]);
    this.store.close();
  }
}
