import { mergeClassNames, TabPanel, Tabs, usePlaceTaker, useReloadedState } from "@core";
import type { UiMode } from "@shared/bridge";
import { ClipboardList, Gauge, Inbox, type LucideIcon, SquareKanban, Timer, UserCheck } from "lucide-react";
import { type ComponentType, useId } from "react";
import { CrewlinePage } from "../board/crewline-page";
import { FormsPage } from "../forms/forms-page";
import { MyTasksPage } from "../my-tasks/my-tasks-page";
import { AgilePage } from "../sprints/agile-page";
import { TriagePage } from "../triage/triage-page";
import { WorkloadPage } from "../workload/workload-page";
import "./crewline-tabs.css";

export type CrewlineTab = "board" | "my" | "triage" | "workload" | "sprints" | "forms";

interface TabRecord {
  label: string;
  icon: LucideIcon;
  Page: ComponentType<{ skin?: UiMode }>;
}

/** The pages of the task boards, in their order. */
export const CREWLINE_TABS: Readonly<Record<CrewlineTab, TabRecord>> = {
  board: { label: "Board", icon: SquareKanban, Page: CrewlinePage },
  my: { label: "My Tasks", icon: UserCheck, Page: MyTasksPage },
  triage: { label: "Triage", icon: Inbox, Page: TriagePage },
  workload: { label: "Workload", icon: Gauge, Page: WorkloadPage },
  sprints: { label: "Sprints", icon: Timer, Page: AgilePage },
  forms: { label: "Forms", icon: ClipboardList, Page: FormsPage },
};

const KEYS: readonly CrewlineTab[] = ["board", "my", "triage", "workload", "sprints", "forms"];

const readTab = (kept: string | null) => KEYS.find((key) => key === kept) ?? "board";

/** The task boards as the shells show them: one page at a time, below a bar. */
export function CrewlineTabs({ skin = "classic" }: { skin?: UiMode }) {
  const id = useId();
  const [active, setActive] = useReloadedState("qor:crewlineTab", readTab);
  const { Page } = CREWLINE_TABS[active];
  // A task is shown on the board. The word of it waits until that is there.
  const toBoard = () => {
    setActive("board");
    return false;
  };
  usePlaceTaker("task", active === "board" ? null : toBoard);
  return (
    <main className={mergeClassNames("screen narrow", skin === "new" && "tq-fallback")}>
      <Tabs
        id={id}
        className={skin === "new" ? "cwl-tabs" : undefined}
        label="Crewline"
        tabs={KEYS.map((key) => ({ value: key, label: CREWLINE_TABS[key].label, icon: CREWLINE_TABS[key].icon }))}
        value={active}
        onChange={setActive}
      />
      <TabPanel id={id} value={active} className="screen grow">
        <Page key={active} skin={skin} />
      </TabPanel>
    </main>
  );
}

/** One of the pages as a screen of its own, as the console has them. */
export const crewlinePageAlone = (key: CrewlineTab) => {
  const { Page } = CREWLINE_TABS[key];
  return () => (
    <main className="screen narrow board-alone">
      <Page skin="classic" />
    </main>
  );
};
