import { API_BASE } from "@core";

/**
 * The page shell allows images and media from any engine that runs on this machine. Two policies both hold, so this one
 * leaves only the engine in force.
 */
export function limitMediaToEngine(): void {
  const policy = document.createElement("meta");
  policy.httpEquiv = "Content-Security-Policy";
  policy.content = `img-src 'self' data: blob: https: ${API_BASE}; media-src 'self' blob: https: ${API_BASE}`;
  document.head.append(policy);
}
