/*
 * Fetches an app's screen and lets it through in a fixed order: the answer is validated against
 * the app asked for, its hash is verified, and only then is a sanitized document made from its
 * HTML.
 */
import { RequestError, requestJson, safePath, sanitizeText } from "@core";
import {
  type McpAppResource,
  sanitizeMcpAppDocument,
  validateMcpAppResource,
  verifyMcpAppResourceHash,
} from "./mcp-app-resource";

/** A screen whose signature holds, and its document as it may run. */
export interface VerifiedMcpApp {
  resource: McpAppResource;
  document: string;
}

export interface McpAppChoice {
  appId: string;
  expectedResourceUri?: string;
}

/**
 * The server's own words are used only if they are a text of 1 to 300 characters; at 301 the
 * status is named instead.
 */
function refusalText(status: number, body: unknown): string {
  const error = typeof body === "object" && body !== null && "error" in body ? body.error : null;
  const isSaid = typeof error === "string" && error !== "" && error.length <= 300;
  return isSaid ? sanitizeText(error) : `The MCP App broker returned HTTP ${status}.`;
}

/** Null when the app publishes no screen. */
export async function loadMcpApp(
  { appId, expectedResourceUri }: McpAppChoice,
  signal: AbortSignal,
): Promise<VerifiedMcpApp | null> {
  let answer: unknown;
  try {
    answer = await requestJson(safePath`/api/user/apps/${appId}/ui-resource`, {
      signal,
      cache: "no-store",
      timeout: 20_000,
      refusal: refusalText,
    });
  } catch (error) {
    // Only a 404 means that there is no screen; other failures reach the caller.
    if (error instanceof RequestError && error.status === 404) return null;
    throw error;
  }
  const resource = validateMcpAppResource(answer, appId, expectedResourceUri);
  await verifyMcpAppResourceHash(resource);
  return { resource, document: sanitizeMcpAppDocument(resource.html) };
}
