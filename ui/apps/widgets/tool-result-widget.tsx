/*
 * Turns a tool's result into a payload and has the app's inline surface draw it while the widget
 * is live; an empty list shows nothing, and an unreadable result a note.
 */
import { useMemo, useRef } from "react";
import { McpAppSurface, WidgetUnavailable } from "./mcp-app-surface";
import { type ResultPayload, toResultPayload } from "./tool-result-payload";
import { useIsLive } from "./use-is-live";

const USUAL_HEIGHT = 160;

export interface ToolResultWidgetProps {
  appId: string;
  resourceUri: string;
  result: unknown;
  args: unknown;
}

/** Has an app draw the result of its tool. */
export function ToolResultWidget({ appId, resourceUri, result, args }: ToolResultWidgetProps) {
  // Keeps the same object between renders, since the bridge sends the data again whenever it is
  // given a new one.
  const payload = useMemo(() => toResultPayload(result, args), [result, args]);
  if (payload === "empty") return null;
  if (payload === "unrecognised") return <WidgetUnavailable>The result format was not recognised.</WidgetUnavailable>;
  return <ResultInView appId={appId} expectedResourceUri={resourceUri} data={payload} />;
}

function ResultInView(widget: { appId: string; expectedResourceUri: string; data: ResultPayload }) {
  const place = useRef<HTMLDivElement>(null);
  const { isLive, height } = useIsLive(place);
  // The outer element stays when the surface goes, because useIsLive observes it to bring the
  // surface back.
  return (
    <div ref={place} style={{ minHeight: height ?? (isLive ? undefined : USUAL_HEIGHT) }}>
      {isLive && <McpAppSurface {...widget} variant="inline" />}
    </div>
  );
}
