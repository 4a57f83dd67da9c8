import { join } from "node:path";
import type { AgentMind } from "./agents/agent-mind";
import { AgentTurns } from "./agents/agent-turns";
import { ChannelHub } from "./channels/channel-hub";
import { Channels } from "./channels/channels";
import { RequestKeys } from "./core/request-keys";
import { readSecrets, type Secrets } from "./core/secrets";
import { Store } from "./core/store";
import { Tokens } from "./core/tokens";
import { Agents } from "./people/agents";
import { People } from "./people/people";

/** What the families share. */
export class Engine {
  readonly secrets: Secrets;
  readonly store: Store;
  readonly keys: RequestKeys;
  readonly tokens: Tokens;
  readonly people: People;
  readonly agents: Agents;
  readonly channels: Channels;
  readonly hub: ChannelHub;
  readonly turns: AgentTurns;
  /** What open streams are told before the engine ends. */
  readonly farewells = new Set<() => void>();
  /** Where this engine can be reached; set once it listens. */
  readonly addresses = { http: "", https: "" };

  constructor(folder: string, mind: AgentMind, speed: number) {
    this.secrets = readSecrets(folder);
    this.store = new Store(join(folder, "engine.db"));
    this.keys = new RequestKeys(this.store);
    this.tokens = new Tokens(this.secrets.tokenKey);
    this.people = new People(this.store);
    this.agents = new Agents(this.store);
    this.channels = new Channels(this.store);
    this.hub = new ChannelHub(this.store);
    this.turns = new AgentTurns(this, mind, speed);
  }

  async close(): Promise<void> {
    await this.turns.close();
    this.store.close();
  }
}
