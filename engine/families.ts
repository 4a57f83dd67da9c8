import { registerConnections } from "./account/connections";
import { registerPersonalKeys } from "./account/personal-keys";
import { registerSavedItems } from "./account/saved-items";
import { registerSettings } from "./account/settings";
import { registerSignIn } from "./account/sign-in";
import { registerSlackSignIn } from "./account/slack-sign-in";
import { registerWorkspaceMcp } from "./account/workspace-mcp";
import { registerAgents } from "./agents/agent-routes";
import { registerApprovals } from "./agents/approval-routes";
import { registerActivity } from "./channels/activity-routes";
import { registerChannels } from "./channels/channel-routes";
import { registerChannelSocket } from "./channels/channel-socket";
import { registerDigests } from "./channels/digests";
import { registerDirectMessages } from "./channels/direct-messages";
import { registerFiles } from "./channels/file-routes";
import { registerMembers } from "./channels/member-routes";
import { registerMessages } from "./channels/message-routes";
import { registerReadState } from "./channels/read-state";
import { registerSearch } from "./channels/search";
import { registerTaskRooms } from "./channels/task-rooms";
import type { Api } from "./core/api";
import type { Sockets } from "./core/sockets";
import type { Engine } from "./engine";
import { registerPeople } from "./people/people-routes";

const families: ((api: Api, engine: Engine) => void)[] = [
  registerSignIn,
  registerSlackSignIn,
  registerConnections,
  registerPersonalKeys,
  registerWorkspaceMcp,
  registerSavedItems,
  registerSettings,
  registerPeople,
  registerChannels,
  registerMembers,
  registerDirectMessages,
  registerMessages,
  registerFiles,
  registerReadState,
  registerActivity,
  registerSearch,
  registerDigests,
  registerTaskRooms,
  registerAgents,
  registerApprovals,
];

export function registerFamilies(api: Api, sockets: Sockets, engine: Engine): void {
  for (const register of families) register(api, engine);
  registerChannelSocket(api, sockets, engine);
}
