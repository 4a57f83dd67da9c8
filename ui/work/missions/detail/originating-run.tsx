/*
 * Folds the record of a run under a button and mounts it only while it is open. Its loader comes
 * through a dynamic import, so the runs module is not a static dependency of the mission detail.
 */
import { Icon, latePart } from "@core";
import { ChevronDown, ChevronRight } from "lucide-react";
import { useState } from "react";

const RunRecordLoader = latePart(() => import("../../runs").then((module) => module.RunRecordLoader));

/** The run in which the mission was begun, for who wants to know. */
export function OriginatingRun({ traceId }: { traceId: string }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <section aria-label="Originating run">
      <button type="button" className="rule mission-fold" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
        <span>Originating run</span>
      </button>
      {isOpen && <RunRecordLoader runId={traceId} />}
    </section>
  );
}
