import { fetchWithTimeout, safePath, sanitizeText } from "@core";
import { type ArtifactRecord, type ArtifactViewMode, artifactFileName } from "../../agents";

const MOST_CHARACTERS = 200_000;
/** The browser may still be reading the file after the press. */
const SAVING_MS = 10_000;

export type ArtifactPreview =
  { mode: "markdown" | "text" | "svg"; text: string; truncated: boolean } | { mode: "image" | "pdf"; file: Blob };

async function fetchContent(id: string, failure: string, signal?: AbortSignal): Promise<Response> {
  const answer = await fetchWithTimeout(safePath`/api/artifacts/${id}/content`, { signal });
  if (!answer.ok) throw new Error(`${failure} (${answer.status})`);
  return answer;
}

/** What can be shown of an artifact without running anything that it holds. */
export async function loadPreview(
  id: string,
  mode: Exclude<ArtifactViewMode, "download">,
  signal: AbortSignal,
): Promise<ArtifactPreview> {
  const answer = await fetchContent(id, "content unavailable", signal);
  // A drawing of a kilobyte can keep the window busy for ever, so it gets a frame of its own.
  if (mode === "image" && /^image\/svg/i.test(answer.headers.get("content-type") ?? ""))
    return { mode: "svg", text: await answer.text(), truncated: false };
  if (mode === "image" || mode === "pdf") return { mode, file: await answer.blob() };
  const text = await answer.text();
  return { mode, text: sanitizeText(text, MOST_CHARACTERS), truncated: text.length > MOST_CHARACTERS };
}

/** Saves the whole artifact as a file of the user's. */
export async function downloadArtifact({ id, title, kind }: ArtifactRecord): Promise<void> {
  const answer = await fetchContent(id, "download failed");
  const address = URL.createObjectURL(await answer.blob());
  const link = document.createElement("a");
  link.href = address;
  link.download = artifactFileName(title, kind);
  link.click();
  setTimeout(() => URL.revokeObjectURL(address), SAVING_MS);
}
