import {
  Bones,
  Button,
  EmptyState,
  failureText,
  getUserData,
  IconButton,
  ListStates,
  Tabs,
  takeLostFocus,
  useLatest,
  useShownPart,
} from "@core";
import type { UiMode } from "@shared/bridge";
import { ChartColumn, Inbox, Plus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import {
  type CrewlineTriageItem,
  createCrewlineTriageItem,
  getCrewlineTriageStats,
  isAssignableAgent,
  listCrewlineAgents,
  listCrewlineTriage,
  processCrewlineTriageItem,
  suggestCrewlineTriage,
  type TriageAction,
} from "../../../crewline";
import { BoardFrame } from "../frame/board-frame";
import { useBoardLoad, useBoardPage, useQuietRefresh } from "../frame/use-board-page";
import { NewTriageItemDialog } from "./new-triage-item-dialog";
import { TriageItemCard } from "./triage-item-card";
import { TriageProcessDialog } from "./triage-process-dialog";
import { TRIAGE_ACTIONS, TRIAGE_TABS, type TriageStep, type TriageTab } from "./triage-rules";
import { TriageStatsPanel } from "./triage-stats-panel";
import "./triage.css";

type Dialog = { item: CrewlineTriageItem; action: TriageStep } | "new" | null;

/** What has come in from outside, and waits to become a task or not. */
export function TriagePage(_: { skin?: UiMode }) {
  const page = useBoardPage();
  const { warning } = page;
  const items = useBoardLoad(page, { warning }, () => listCrewlineTriage(), { failure: "Failed to load triage" });
  const stats = useBoardLoad(page, { warning }, () => getCrewlineTriageStats());
  const agents = useBoardLoad(page, { warning }, () => listCrewlineAgents());
  useQuietRefresh(page, [items, stats, agents]);

  const [tab, setTab] = useState<TriageTab>("pending");
  const [hasStats, setHasStats] = useState(false);
  const [suggestingId, setSuggesting] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [dialog, setDialog] = useState<Dialog>(null);
  const openDialog = useLatest(dialog);
  const close = () => setDialog(null);
  const list = useRef<HTMLDivElement>(null);
  // An item that was dealt with is gone, and with it the button that has opened the dialog.
  useEffect(() => {
    if (!dialog) takeLostFocus(list.current?.querySelector("button") ?? list.current);
  }, [dialog]);
  const email = getUserData()?.email;
  const all = items.value ?? [];
  const { holds } = TRIAGE_TABS.find(({ value }) => value === tab) ?? TRIAGE_TABS[0];
  const shown = all.filter(holds);
  const part = useShownPart(shown.length);

  const replace = (id: string, update: (item: CrewlineTriageItem) => CrewlineTriageItem) =>
    items.change((rows) => rows.map((row) => (row.id === id ? update(row) : row)));

  /** A dialog that was closed meanwhile cannot say any more why it did not work. */
  const send = async <T,>(change: () => Promise<T>): Promise<T> => {
    const sender = openDialog.current;
    setError(null);
    try {
      const answer = await page.changes.run(change);
      void stats.reload({ quiet: true });
      return answer;
    } catch (failure) {
      if (openDialog.current !== sender) setError(failureText(failure, "Failed to process the item."));
      throw failure;
    }
  };
  const process = (item: CrewlineTriageItem, answer: TriageAction) =>
    send(async () => {
      replace(item.id, (row) => ({ ...row, status: TRIAGE_ACTIONS[answer.action].status }));
      try {
        const processed = await processCrewlineTriageItem(item.id, answer);
        replace(item.id, () => processed);
      } catch (failure) {
        replace(item.id, () => item);
        throw failure;
      }
    });
  const suggest = async (item: CrewlineTriageItem) => {
    setSuggesting(item.id);
    setError(null);
    const available = (agents.value ?? []).filter(isAssignableAgent).map(({ id, name }) => ({ id, name }));
    try {
      const aiSuggestions = await page.changes.run(() => suggestCrewlineTriage(item.id, available));
      replace(item.id, (row) => ({ ...row, aiSuggestions, suggestionsGenerated: true }));
    } catch (failure) {
      setError(failureText(failure, "Failed to generate suggestions"));
    }
    setSuggesting(null);
  };
  const refresh = () => {
    setError(null);
    void items.reload();
    void stats.reload();
  };

  return (
    <>
      <BoardFrame
        page={page}
        icon={Inbox}
        title="Triage"
        view={
          <IconButton
            icon={ChartColumn}
            label="Toggle stats"
            aria-pressed={hasStats}
            onClick={() => setHasStats(!hasStats)}
          />
        }
        next={
          <Button small icon={Plus} onClick={() => setDialog("new")}>
            New item
          </Button>
        }
        isLoading={items.loading}
        onRefresh={refresh}
        error={error}
      >
        {hasStats && stats.value !== undefined && <TriageStatsPanel stats={stats.value} />}
        <Tabs
          label="Items"
          tabs={TRIAGE_TABS.map(({ value, label, holds: isIn }) => ({ value, label, count: all.filter(isIn).length }))}
          value={tab}
          onChange={setTab}
        />
        <div ref={list} className="scroll" tabIndex={-1}>
          <ListStates
            loaded={items}
            isEmpty={shown.length === 0}
            empty={<EmptyState icon={Inbox}>{`Nothing in ${tab === "all" ? "the inbox" : `“${tab}”`}.`}</EmptyState>}
            bones={<Bones label="Loading triage…" />}
          >
            <ul className="triage-list">
              {shown.slice(0, part.shown).map((item) => (
                <TriageItemCard
                  key={item.id}
                  item={item}
                  isSuggesting={suggestingId === item.id}
                  onProcess={(chosen, action) => setDialog({ item: chosen, action })}
                  onSuggest={(chosen) => void suggest(chosen)}
                />
              ))}
            </ul>
            {part.end}
          </ListStates>
        </div>
      </BoardFrame>
      {dialog === "new" && (
        <NewTriageItemDialog
          email={email}
          onCreate={(fields) =>
            send(async () => {
              const item = await createCrewlineTriageItem(fields);
              items.change((rows) => [item, ...rows]);
            })
          }
          onClose={close}
        />
      )}
      {dialog && dialog !== "new" && (
        <TriageProcessDialog
          {...dialog}
          agents={agents.value ?? []}
          email={email}
          onProcess={(answer) => process(dialog.item, answer)}
          onClose={close}
        />
      )}
    </>
  );
}
