import { bridge, isPlace, localStore, openPlace, recordOf } from "@core";
import { useCallback, useEffect, useState } from "react";
import { appAgentSlug } from "../registry/app-registry";
import type { ToolName } from "../tools/tool-views";

/** The tools beside which one can talk with the agent that knows them. */
export type ChatTool = Exclude<ToolName, "wiki">;

export const TOOL_CHATS: { [Tool in ChatTool]: { title: string; handle?: string; agent: string } } = {
  n8n: { title: "Build with AI", agent: appAgentSlug("dev.tamberlyn.n8n", "builder") },
  loomcart: { title: "Ask", handle: "@loomcart", agent: appAgentSlug("dev.tamberlyn.loomcart", "assistant") },
  skarvel: { title: "Ask", handle: "@claw", agent: appAgentSlug("dev.tamberlyn.skarvel", "claw") },
};

export const hasChat = (tool: ToolName): tool is ChatTool => tool in TOOL_CHATS;

/** Kept for the user, so that the chat's own cross is heard in the main window, and the chat comes back with its tool. */
const openKey = (tool: ToolName) => `qor:tool-chat:${tool}`;
const isOpen = (tool: ToolName) => hasChat(tool) && localStore.get(openKey(tool)) === "1";
const ignore = () => undefined;

/** Hides the chat, from its own window. */
export function closeToolChat(tool: ChatTool): void {
  localStore.set(openKey(tool), null);
  void bridge()?.[`${tool}ChatHide`]?.().catch(ignore);
}

const PLACE_KEY = "qor:tool-chat-place";

/** Opens a screen from the chat's own window, which has none. The time makes a second wish for it another one. */
export const openBesideChat = (place: object): boolean =>
  localStore.set(PLACE_KEY, JSON.stringify({ place, at: Date.now() }));

function takePlaceOfChat({ key, newValue }: StorageEvent): void {
  if (key !== PLACE_KEY || !newValue) return;
  localStore.set(PLACE_KEY, null);
  const { place } = recordOf(JSON.parse(newValue));
  if (isPlace(place)) openPlace(place);
}

const layChat = (tool: ChatTool): void => void bridge()?.[`${tool}ChatShow`]?.().catch(ignore);

interface ToolChatPlace {
  /** Something stands there that it would cover. */
  isTaken: boolean;
  /** The tool's page has failed, and the host has taken the chat away with it. */
  hasFailed: boolean;
}

/** Whether the chat lies beside its tool. It goes with the tool's panel, and makes room for what it would cover. */
export function useToolChat(
  tool: ToolName,
  { isTaken, hasFailed }: ToolChatPlace,
): { isShown: boolean; toggle: () => void } {
  const [isShown, setShown] = useState(() => isOpen(tool));
  useEffect(() => {
    const read = () => setShown(isOpen(tool));
    window.addEventListener("storage", read);
    window.addEventListener("storage", takePlaceOfChat);
    return () => {
      window.removeEventListener("storage", read);
      window.removeEventListener("storage", takePlaceOfChat);
    };
  }, [tool]);
  useEffect(() => {
    if (!isShown || isTaken || !hasChat(tool)) return;
    layChat(tool);
    return () => void bridge()?.[`${tool}ChatHide`]?.().catch(ignore);
  }, [tool, isShown, isTaken]);
  useEffect(() => {
    if (hasFailed && isShown && !isTaken && hasChat(tool)) layChat(tool);
  }, [tool, isShown, isTaken, hasFailed]);
  const toggle = useCallback(() => {
    localStore.set(openKey(tool), isOpen(tool) ? null : "1");
    setShown(isOpen(tool));
  }, [tool]);
  return { isShown, toggle };
}
