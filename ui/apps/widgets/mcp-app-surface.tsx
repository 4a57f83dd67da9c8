/*
 * Loads an app's signed screen and shows it in a sandboxed iframe, or says why it cannot.
 * useLoaded brings the app, useWidgetBridge talks with the frame and gives its height, and
 * useSandboxDocument takes the document for it; a fault from either of the last two replaces the
 * frame with a message. The same component serves a full page, an inline widget and one tied to a
 * surface, which differ in how they word a failure.
 */
import { Button, EmptyState, mergeClassNames, StateLabel, useLoaded } from "@core";
import { ShieldAlert, ShieldCheck } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { SANDBOX_FRAME_SRC, useSandboxDocument } from "../../agents";
import { loadMcpApp, type VerifiedMcpApp } from "./load-mcp-app";
import type { SurfaceTarget } from "./mcp-app-bridge";
import type { ResultPayload } from "./tool-result-payload";
import { useWidgetBridge, type WidgetVariant } from "./use-widget-bridge";
import "./widgets.css";

const PERMISSIONS = "camera 'none'; microphone 'none'; geolocation 'none'; clipboard-write 'none'; fullscreen 'none'";

export interface McpAppSurfaceProps {
  appId: string;
  /** As the app's manifest names it. */
  expectedResourceUri?: string;
  variant?: WidgetVariant;
  /** What an inline widget shows. */
  data?: ResultPayload;
  /** Beside what an inline widget stands, or what it is asked; it is told of another object. */
  surface?: SurfaceTarget;
  /** Takes the place of an app's page that the app does not publish. */
  fallback?: ReactNode;
  /**
   * Takes effect together with `fallback`, on a page without `surface`, when loading ended with
   * neither an app nor an error.
   */
  fallbackOnNotFound?: boolean;
}

/** A signed screen of an app, in a frame from which it reaches nothing but this program's few answers. */
export function McpAppSurface(props: McpAppSurfaceProps) {
  const { appId, expectedResourceUri, variant = "page", data, surface, fallback, fallbackOnNotFound = false } = props;
  const { value, error, loading, reload } = useLoaded({ appId, expectedResourceUri, variant }, loadMcpApp, {
    failure: "The MCP App UI could not be loaded.",
  });
  // Undefined means that nothing has arrived yet, null that the app has no screen. Both become
  // null here, so the test for loading below has to look at `value` itself.
  const app = value ?? null;
  const frame = useRef<HTMLIFrameElement>(null);
  const { fatal, isConnected, height } = useWidgetBridge(frame, app, variant, data, surface);
  // After a fatal breach the hook is given null instead of the document. The hooks stand before
  // the first return because React needs them in the same order on every render.
  const fault = useSandboxDocument(frame, app && !fatal ? app.document : null);
  const isInline = variant === "inline";

  if (value === undefined && !error) {
    return isInline ? <WidgetNote>Verifying signed app UI…</WidgetNote> : <PageNote>Verifying signed app UI…</PageNote>;
  }
  if (!app || fatal || fault) {
    const reason = fault ?? fatal ?? error;
    if (surface) {
      return (
        <WidgetNote>
          {surface.app.name} cannot be shown. {reason ?? "This app does not publish a signed UI."}
        </WidgetNote>
      );
    }
    if (isInline) return <WidgetUnavailable>{reason ?? "This app does not publish a signed UI."}</WidgetUnavailable>;
    // With a reason at hand the page tells it instead of showing the fallback, so a failed load
    // does not pass for an app without a screen.
    if (!reason && fallbackOnNotFound && fallback) return fallback;
    // Loading again can help after a failed load; a breach or a sandbox fault alone brings no
    // button.
    const again = error && (
      <Button busy={loading} onClick={() => void reload()}>
        Retry
      </Button>
    );
    return (
      <EmptyState icon={ShieldAlert} title="App UI blocked" role="alert" action={again}>
        {reason ?? "This app does not publish a signed MCP Apps surface."}
      </EmptyState>
    );
  }
  // `allow-scripts` without `allow-same-origin` gives the frame an opaque origin, which is why the
  // bridge expects the origin `null`. A page's frame has a border unless the app says false;
  // leaving the preference out keeps it.
  const screen = (
    <iframe
      ref={frame}
      className={mergeClassNames("widget-frame", !isInline && app.resource.prefersBorder !== false && "bordered")}
      title={`${app.resource.appName} app`}
      src={SANDBOX_FRAME_SRC}
      sandbox="allow-scripts"
      allow={PERMISSIONS}
      referrerPolicy="no-referrer"
      style={{ height }}
    />
  );
  if (isInline) {
    return (
      <figure className="widget">
        {screen}
        <figcaption className="facts">
          {surface ? `${app.resource.appName} · ${app.resource.publisherId}` : "Signed first-party widget"} · sandboxed,
          no network
        </figcaption>
      </figure>
    );
  }
  return (
    <section className="app-screen scroll" aria-label={app.resource.appName}>
      <SignedBy app={app} isConnected={isConnected} />
      {screen}
    </section>
  );
}

const SignedBy = ({ app: { resource }, isConnected }: { app: VerifiedMcpApp; isConnected: boolean }) => (
  <header className="app-screen-head">
    <h2 className="strong cut">{resource.appName}</h2>
    <span className="meta">v{resource.appVersion}</span>
    <span className="meta grow cut">Signed MCP App · {resource.publisherId}</span>
    <StateLabel
      icon={ShieldCheck}
      tone={isConnected ? "ok" : undefined}
      title="Opaque-origin sandbox · network and privileged host APIs disabled"
    >
      {isConnected ? "Sandbox connected" : "Sandboxed"}
    </StateLabel>
  </header>
);

const PageNote = ({ children }: { children: ReactNode }) => (
  <div className="blank" role="status">
    <span className="mark" />
    <p>{children}</p>
  </div>
);

const WidgetNote = ({ children }: { children: ReactNode }) => (
  <div className="facts widget-note" role="status">
    {children}
  </div>
);

/**
 * ToolResultWidget uses this too, before any surface exists, when it finds no usable list in a
 * result.
 */
export const WidgetUnavailable = ({ children }: { children: ReactNode }) => (
  <WidgetNote>Widget unavailable, showing the raw result. {children}</WidgetNote>
);
