/*
 * Ties the watch on a conversation's cloud browser to React. An effect starts the watch, hands it
 * a frame painter that looks the canvas up at drawing time, and closes it on unmount or when its
 * inputs change. The inner component follows the watch's store and shows the pane while there is a
 * lease, the closing words after it, or nothing.
 */
import { bridge as pageBridge } from "@core";
import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { CloudBrowserEnded, CloudBrowserPane } from "./cloud-browser-pane";
import { createFramePainter } from "./frame-painter";
import { type LeaseClient, leaseClient } from "./lease-client";
import type { ComputerBridge } from "./live-view";
import { type CloudBrowserWatch, watchCloudBrowser } from "./watch-cloud-browser";

export interface CloudBrowserLiveViewProps {
  conversationId: string;
  /**
   * Keep the same object between renders: the effect depends on its identity, and a new one closes
   * the watch and starts another.
   */
  api?: LeaseClient;
  bridge?: ComputerBridge;
}

/** A host of an earlier version may not know of it. */
function hostOfViews(): ComputerBridge | null {
  const { computerViewOpen, computerViewClose, computerViewInput, ...host } = pageBridge() ?? {};
  const { onComputerFrame, onComputerState, onComputerStatus } = host;
  // One absent function is enough for null; the effect then starts no watch and nothing is shown.
  if (!computerViewOpen || !computerViewClose || !computerViewInput) return null;
  if (!onComputerFrame || !onComputerState || !onComputerStatus) return null;
  return { computerViewOpen, computerViewClose, computerViewInput, onComputerFrame, onComputerState, onComputerStatus };
}

/** The browser that an agent uses for this conversation, where there is one. */
export function CloudBrowserLiveView({ conversationId, api = leaseClient, bridge }: CloudBrowserLiveViewProps) {
  const [watch, setWatch] = useState<CloudBrowserWatch | null>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const host = bridge ?? hostOfViews();
    if (!host) return;
    const started = watchCloudBrowser(
      conversationId,
      api,
      host,
      createFramePainter(() => canvas.current),
    );
    setWatch(started);
    return () => {
      started.close();
      setWatch(null);
    };
  }, [conversationId, api, bridge]);
  return watch && <WatchedBrowser watch={watch} canvas={canvas} />;
}

/**
 * Apart from its parent because useStore needs a watch, which the parent lacks until its effect
 * has run, and a hook may not be called conditionally.
 */
function WatchedBrowser({
  watch,
  canvas,
}: {
  watch: CloudBrowserWatch;
  canvas: React.RefObject<HTMLCanvasElement | null>;
}) {
  const state = useStore(watch.store);
  if (!state.available) return null;
  if (state.lease) return <CloudBrowserPane state={state} lease={state.lease} watch={watch} canvas={canvas} />;
  return state.endedText && <CloudBrowserEnded text={state.endedText} onDismiss={watch.dismiss} />;
}
