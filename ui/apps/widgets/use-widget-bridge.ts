/*
 * Carries messages between this window and an app's frame, and gives the component the height, the
 * connection and the reason of a fatal end. The listener hands each message from the frame to
 * handleMcpAppMessage and acts on the outcome, while effects send results, changes of theme or
 * surface, and a teardown request on unmounting. Results and changes wait until the app has
 * reported that it is initialized. The protocol's state lives in a ref, and what is drawn in React
 * state.
 */
import { deviceTimeZone, useIsDarkTheme } from "@core";
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { VerifiedMcpApp } from "./load-mcp-app";
import { createMcpAppBridgeState, handleMcpAppMessage, type McpAppContext, type SurfaceTarget } from "./mcp-app-bridge";
import { type ResultPayload, toolResultNotification } from "./tool-result-payload";

export type WidgetVariant = "page" | "inline";

/**
 * The app is shown at `height` until it asks for another; the two bounds go into the context
 * against which its wish is judged.
 */
const ROOM = {
  page: { height: 420, maxHeight: 900, minHeight: undefined },
  inline: { height: 160, maxHeight: 480, minHeight: 56 },
};
const USUAL_WIDTH = 960;

interface Talk {
  /** Whom it is with. */
  app: VerifiedMcpApp | null;
  height: number;
  isConnected: boolean;
  /** Why it was broken off; nothing is heard or said after that. */
  fatal: string | null;
}

const newTalk = (app: VerifiedMcpApp | null, variant: WidgetVariant): Talk => ({
  app,
  height: ROOM[variant].height,
  isConnected: false,
  fatal: null,
});

const contextOf = (frame: HTMLIFrameElement, variant: WidgetVariant): McpAppContext => ({
  theme: document.documentElement.classList.contains("dark") ? "dark" : "light",
  locale: navigator.language || "en-US",
  timeZone: deviceTimeZone(),
  maxWidth: frame.parentElement?.clientWidth || USUAL_WIDTH,
  maxHeight: ROOM[variant].maxHeight,
  minHeight: ROOM[variant].minHeight,
});

/** The frame has no origin that could be named. */
const post = (frame: HTMLIFrameElement | null, message: object) => frame?.contentWindow?.postMessage(message, "*");

/** Talks with the widget in the frame, and breaks off for good when it misbehaves. */
export function useWidgetBridge(
  frame: RefObject<HTMLIFrameElement | null>,
  app: VerifiedMcpApp | null,
  variant: WidgetVariant,
  data: ResultPayload | undefined,
  surface: SurfaceTarget | undefined,
): Talk {
  const bridge = useRef(createMcpAppBridgeState());
  const [kept, setTalk] = useState(() => newTalk(app, variant));
  // Replaces the talk during the render itself, so a new app is not drawn with the height or fatal
  // text of the one before. The comparison is by identity, so `app` must stay the same object
  // between renders.
  const talk = kept.app === app ? kept : newTalk(app, variant);
  if (talk !== kept) setTalk(talk);

  const theme = useIsDarkTheme() ? "dark" : "light";
  // Lets the listener read the newest surface without being set up again, which would discard the
  // handshake.
  const latestSurface = useRef(surface);
  const told = useRef<Pick<McpAppContext, "theme" | "surface">>({ theme, surface });
  latestSurface.current = surface;
  // Before the frame can have loaded anything that speaks.
  useLayoutEffect(() => {
    const state = createMcpAppBridgeState();
    bridge.current = state;
    if (!app) return;
    const hear = ({ source, origin, data: message }: MessageEvent) => {
      const element = frame.current;
      // Other windows can post to this one too, so the sender is compared with the frame. A
      // sandboxed frame with an opaque origin reports it as the text `null`.
      if (!element || source !== element.contentWindow || origin !== "null") return;
      const context = { ...contextOf(element, variant), surface: latestSurface.current };
      const outcome = handleMcpAppMessage(message, state, context, Date.now());
      switch (outcome?.kind) {
        // The fresh state put in `bridge` keeps the cleanup on unmounting from writing to an app
        // that was cut off.
        case "fatal":
          window.removeEventListener("message", hear);
          bridge.current = createMcpAppBridgeState();
          return setTalk((now) => ({ ...now, fatal: outcome.text }));
        case "height":
          return setTalk((now) => ({ ...now, height: outcome.height }));
        case "initialized":
          return setTalk((now) => ({ ...now, isConnected: true }));
        case "response":
          // The answer that says what is around the app.
          if (state.phase === "initialize-responded") told.current = context;
          post(element, outcome.response);
      }
    };
    window.addEventListener("message", hear);
    return () => window.removeEventListener("message", hear);
  }, [app, variant, frame]);

  const { isConnected, fatal } = talk;
  useEffect(() => {
    const notification = isConnected && !fatal && data ? toolResultNotification(data) : null;
    if (notification) post(frame.current, notification);
  }, [isConnected, fatal, data, frame]);

  useEffect(() => {
    // `told` is not updated here before the connection stands, so a change during the handshake is
    // sent once it is complete. Only what differs goes out: from light to dark, `theme` alone.
    const before = told.current;
    const params = { ...(theme !== before.theme && { theme }), ...(surface !== before.surface && { surface }) };
    if (!isConnected || fatal || Object.keys(params).length === 0) return;
    told.current = { theme, surface };
    post(frame.current, { jsonrpc: "2.0", method: "ui/notifications/host-context-changed", params });
  }, [isConnected, fatal, theme, surface, frame]);

  // An ordinary effect would end after the frame has left the page.
  useLayoutEffect(
    () => () => {
      // This cleanup stays from the first render, so it has to read the refs when it runs instead
      // of values from back then.
      if (bridge.current.phase !== "initialized") return;
      post(frame.current, {
        jsonrpc: "2.0",
        id: `qor-teardown-${Date.now()}`,
        method: "ui/resource-teardown",
        params: { reason: "host-unmounted" },
      });
    },
    [frame],
  );
  return talk;
}
