import { bridge, IS_DEVELOPMENT, localStore } from "@core";
import type { EmbeddedViewState, ViewBounds, ViewMountResult } from "@shared/bridge";
import { toolAddresses } from "@shared/tool-addresses";

/** The tools that the host shows as views of their own, over the place that a panel keeps free for them. */
export type ToolName = "wiki" | "n8n" | "loomcart" | "skarvel";

export interface EmbeddedSurface {
  tool: ToolName;
  title: string;
  /** In the middle of a sentence. */
  name: string;
  /** Pages of the tool that its bar leads to. */
  pages?: readonly { label: string; route: string }[];
}

const addressKey = (tool: ToolName) => `qor:tool-address:${tool}`;

const usualAddress = (tool: ToolName): string => toolAddresses(IS_DEVELOPMENT)[tool];

export const toolAddress = (tool: ToolName): string => localStore.get(addressKey(tool)) || usualAddress(tool);

/** An empty address goes back to the usual one. */
export function setToolAddress(tool: ToolName, address: string): boolean {
  const entered = address.trim();
  return localStore.set(addressKey(tool), entered && entered !== usualAddress(tool) ? entered : null);
}

const NO_HOST: ViewMountResult = { ok: false, error: "Open the desktop app to use this tool." };

async function orFailure(answer: Promise<ViewMountResult> | undefined): Promise<ViewMountResult> {
  try {
    return (await answer) ?? NO_HOST;
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : "The host did not answer." };
  }
}

export async function mountTool(
  tool: ToolName,
  options: { rect: ViewBounds; route?: string; secret?: string },
): Promise<ViewMountResult> {
  const { rect, route, secret } = options;
  const place = { base: toolAddress(tool), rect };
  const host = bridge();
  const answer =
    tool === "n8n"
      ? host?.n8nViewMount?.({ ...place, path: route })
      : tool === "loomcart"
        ? host?.loomcartViewMount?.({ ...place, route, secret })
        : host?.[`${tool}ViewMount`]?.({ ...place, route });
  return orFailure(answer);
}

const ignore = () => undefined;

export const placeTool = (tool: ToolName, rect: ViewBounds): void =>
  void bridge()?.[`${tool}ViewBounds`]?.(rect).catch(ignore);
export const hideTool = (tool: ToolName): void => void bridge()?.[`${tool}ViewHide`]?.().catch(ignore);
export const showToolPage = (tool: ToolName, route: string): void =>
  void bridge()?.[`${tool}ViewLoad`]?.(route).catch(ignore);
export const reloadTool = (tool: ToolName): Promise<ViewMountResult> => orFailure(bridge()?.[`${tool}ViewReload`]?.());

/** How the tool's page loads. n8n's host says nothing of it. */
export function onToolState(tool: ToolName, hear: (state: EmbeddedViewState) => void): () => void {
  const host = bridge();
  const subscribe = {
    n8n: undefined,
    wiki: host?.onWikiViewState,
    loomcart: host?.onLoomcartViewState,
    skarvel: host?.onSkarvelViewState,
  }[tool];
  return subscribe?.(hear) ?? ignore;
}
