import { usePaneLayout } from "@core";
import { useRef } from "react";
import { CodeFileTree } from "./code-file-tree";
import { CodeFileViewer } from "./code-file-viewer";
import type { Browsing } from "./use-browsing";

const SPLIT_FROM = 560;

/** The folder's tree beside one of its files; where there is no room, above it. */
export function CodeFiles({ browsing, label }: { browsing: Browsing; label: string }) {
  const place = useRef<HTMLDivElement>(null);
  const layout = usePaneLayout(place, SPLIT_FROM);
  const { selected } = browsing;
  return (
    <div ref={place} className={layout === "replace" ? "code-files tight" : "code-files"}>
      <CodeFileTree browsing={browsing} label={label} />
      <CodeFileViewer view={browsing.viewer} onRetry={() => selected && browsing.openFile(selected)} />
    </div>
  );
}
