import { useKeptTexts } from "@core";

const EMPTY = { room: "", name: "", agentId: "", syncMode: "" };

/** The form that joins a room outside to a channel. What is typed outlasts a look elsewhere, until it is joined. */
export function useRoomDraft<Mode extends string>(
  botId: string,
  channelId: string,
  modes: readonly [{ value: Mode }, ...{ value: Mode }[]],
) {
  const { fields, ...draft } = useKeptTexts(`join-room:${botId}:${channelId}`, EMPTY);
  const mode = modes.find(({ value }) => value === fields.syncMode) ?? modes[0];
  return { ...draft, ...fields, syncMode: mode.value };
}
