/*
 * Keeps the reported frames, the step in view and the state of the panel, and derives from them
 * which frame is active. Reports come in through onReport, which compares each with the last,
 * moves the step and may open the panel. The context's openFrame changes the same step and panel
 * from outside.
 */
import type { PaneLayout } from "@core";
import { useCallback, useMemo, useRef, useState } from "react";
import type { WorkspaceFrames, WorkspaceFramesReport } from "../workspace-frames";
import type { ComputerPanelState } from "./ossen-computer-panel";
import { clampStep, stepAfterGrowth } from "./step-player";

const NOTHING: WorkspaceFramesReport = { frames: [], running: false };

/** What Ossen's computer shows: the steps of the open session, the one on the screen, and how large it stands there. */
export function useOssenComputer(onLiveChange: (live: boolean) => void, layout: PaneLayout) {
  const [{ frames, running }, setReport] = useState(NOTHING);
  const [idx, setIdx] = useState(0);
  const [panel, setPanel] = useState<ComputerPanelState>("closed");
  // The last report's figures, in a ref so that onReport can compare with them without changing
  // its identity at each report.
  const known = useRef({ count: 0, running: false });

  const onReport = useCallback(
    (report: WorkspaceFramesReport) => {
      const { count: before, running: wasRunning } = known.current;
      const count = report.frames.length;
      known.current = { count, running: report.running };
      setReport(report);
      if (count > before) {
        // With 3 steps before and 5 now, a reader at step 2 moves to 4, and one at step 1 stays.
        setIdx((step) => stepAfterGrowth(step, before, count));
        // It may not cover the conversation by itself.
        if (before === 0 && layout === "split") setPanel((panel) => (panel === "closed" ? "open" : panel));
      }
      if (report.running !== wasRunning) onLiveChange(report.running);
    },
    [onLiveChange, layout],
  );

  // A later report may hold fewer frames, so the index is clamped first; with no frames at all the
  // lookup gives null.
  const activeFrameId = panel === "closed" ? null : (frames[clampStep(idx, frames.length)]?.id ?? null);
  const context = useMemo(
    (): WorkspaceFrames => ({
      activeFrameId,
      openFrame(id) {
        const step = frames.findIndex((frame) => frame.id === id);
        if (step < 0) return;
        setIdx(step);
        setPanel((panel) => (panel === "closed" ? "open" : panel));
      },
    }),
    [activeFrameId, frames],
  );

  return { frames, running, idx, setIdx, panel, setPanel, onReport, context };
}
