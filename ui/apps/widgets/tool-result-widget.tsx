import { useMemo } from "react";
import { McpAppSurface, WidgetUnavailable } from "./mcp-app-surface";
import { toResultPayload } from "./tool-result-payload";

export interface ToolResultWidgetProps {
  appId: string;
  resourceUri: string;
  result: unknown;
  args: unknown;
}

/** Has an app draw the result of its tool. */
export function ToolResultWidget({ appId, resourceUri, result, args }: ToolResultWidgetProps) {
  const payload = useMemo(() => toResultPayload(result, args), [result, args]);
  if (payload === "empty") return null;
  if (payload === "unrecognised") return <WidgetUnavailable>The result format was not recognised.</WidgetUnavailable>;
  return <McpAppSurface appId={appId} expectedResourceUri={resourceUri} variant="inline" data={payload} />;
}
