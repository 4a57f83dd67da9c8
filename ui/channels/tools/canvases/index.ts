/*
 * Hands out the canvases tab through a dynamic import of its module.
 */
import { latePart } from "@core";

export const ChannelCanvasesTab = latePart(() =>
  import("./channel-canvases-tab").then((module) => module.ChannelCanvasesTab),
);
