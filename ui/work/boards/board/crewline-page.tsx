/*
 * Puts the boards page together: a frame with the board picker and the view switch, the tasks as
 * lanes or as a table, an inspector for the opened task and at most one dialog. The tasks and
 * their changes come from useBoard, and both views draw the same list. The page itself holds the
 * view and the dialog. An edit is saved by comparing the form with the task as it was when the
 * dialog opened, while a separate load follows the task as it is now.
 */
import { Bones, Button, Icon, IconButton, ListStates, Menu, Segmented, useMenuButton, useReloadedState } from "@core";
import type { UiMode } from "@shared/bridge";
import { ChevronDown, Info, Plus, SquareKanban } from "lucide-react";
import { useState } from "react";
import { CrewlineTaskModal } from "../../../channels";
import { type CrewlineTask, getCrewlineTask, type TaskFields } from "../../../crewline";
import { TaskInspector } from "../../tasks";
import { BoardFrame } from "../frame/board-frame";
import { useBoardLoad, useQuietRefresh } from "../frame/use-board-page";
import { changedFields } from "./apply-task-patch";
import { CrewlineKanban } from "./crewline-kanban";
import { CrewlineTaskTable } from "./crewline-task-table";
import type { KanbanColumn } from "./kanban-columns";
import { NewBoardDialog } from "./new-board-dialog";
import { ShowOlder } from "./show-older";
import { useBoard } from "./use-board";

type Dialog = { kind: "board" } | { kind: "new"; lane?: KanbanColumn } | { kind: "edit"; task: CrewlineTask } | null;

const VIEWS = [
  { value: "board", label: "Board" },
  { value: "table", label: "Table" },
] as const;

/**
 * Whatever isn't "table", null included, reads as the board, so an unknown kept value can't choose
 * a view that doesn't exist.
 */
const readView = (kept: string | null) => (kept === "table" ? kept : "board");

/** The boards of the workspace, one at a time, as lanes or as a table. */
export function CrewlinePage({ skin = "classic" }: { skin?: UiMode }) {
  const [view, setView] = useReloadedState("qor:crewlineView", readView);
  const [dialog, setDialog] = useState<Dialog>(null);
  // Only the task dialogs count as writing; the one for a new board doesn't.
  const isWriting = dialog?.kind === "new" || dialog?.kind === "edit";
  const board = useBoard(isWriting);
  // Older tasks are counted per entry in board.older. The lanes get the entries as they are, the
  // table one sum: counts of 3 and 4 show as 7.
  const { page, boards, loaded, shown, agents, opened } = board;
  // The id is null unless a task is being edited. The loaded task goes to the dialog as taskNow,
  // beside the one it was opened with.
  const edited = useBoardLoad(page, dialog?.kind === "edit" ? dialog.task.id : null, getCrewlineTask);
  useQuietRefresh(page, [edited], dialog?.kind !== "edit");
  const save = async (task: CrewlineTask, fields: TaskFields) => {
    // These are the latest title and description loaded for the dialog, or those of the opened
    // task until that load has an answer. They go along as before, so the update tells which text
    // it was based on.
    const { title, description } = edited.value ?? task;
    try {
      // Fields equal to those of the opened task are left out, so that somebody else's newer
      // values aren't overwritten. If only the priority was changed, title and description appear
      // just inside before.
      await board.update(task, { ...changedFields(task, fields), before: { title, description } });
    } catch (refusal) {
      // The dialog then shows what somebody else has changed.
      void edited.reload({ quiet: true });
      // Thrown again so that the dialog's onSubmit fails too; swallowed here, a refused save would
      // look like a success.
      throw refusal;
    }
  };
  const close = () => setDialog(null);
  const openId = opened.task?.id;
  // Only the id is handed over. The card is marked as open, and the inspector shown, from
  // opened.task, so both wait until that is there.
  const open = ({ id }: CrewlineTask) => opened.open(id);

  return (
    <>
      <BoardFrame
        page={page}
        icon={SquareKanban}
        title="Crewline"
        topic={<BoardPicker board={board} skin={skin} onNew={() => setDialog({ kind: "board" })} />}
        hasWorkspace
        view={<Segmented quiet label="View" options={VIEWS} value={view} onChange={setView} />}
        next={
          <Button small icon={Plus} onClick={() => setDialog({ kind: "new" })}>
            New task
          </Button>
        }
        isLoading={loaded.loading}
        onRefresh={board.refresh}
        error={board.error ?? opened.error}
      >
        {boards.value?.length === 0 && (
          <p className="board-note meta">
            <Icon icon={Info} size="sm" />
            No boards on this Crewline instance — tasks below aren't board-scoped, and a new task is created without a
            board.
          </p>
        )}
        <ListStates
          loaded={loaded}
          isEmpty={false}
          empty={null}
          bones={<Bones className="board-bones" label="Loading tasks…" />}
        >
          {view === "board" ? (
            <CrewlineKanban
              tasks={shown}
              columns={board.columns}
              older={board.older}
              skin={skin}
              openId={openId}
              onMove={board.move}
              onSelect={open}
              onAddTask={(lane) => setDialog({ kind: "new", lane })}
              onShowOlder={board.showOlder}
            />
          ) : (
            <CrewlineTaskTable
              tasks={shown}
              agents={agents}
              skin={skin}
              openId={openId}
              onUpdate={board.change}
              onSelect={open}
              end={
                <ShowOlder count={board.older.reduce((sum, { count }) => sum + count, 0)} onShow={board.showOlder} />
              }
            />
          )}
        </ListStates>
      </BoardFrame>
      {page.isConnected && opened.task && (
        <TaskInspector
          task={opened.task}
          availableAgents={agents}
          active={!dialog}
          onClose={opened.close}
          onEdit={(task) => setDialog({ kind: "edit", task })}
        />
      )}
      {dialog?.kind === "board" && <NewBoardDialog onCreate={board.createBoard} onClose={close} />}
      {dialog?.kind === "new" && (
        <CrewlineTaskModal
          mode="create"
          agents={agents}
          defaultStatus={dialog.lane?.status ?? "todo"}
          onClose={close}
          onSubmit={(fields) => board.create(fields, dialog.lane?.boardColumn ?? undefined)}
        />
      )}
      {dialog?.kind === "edit" && (
        <CrewlineTaskModal
          mode="edit"
          task={dialog.task}
          taskNow={edited.value}
          agents={agents}
          onClose={close}
          onSubmit={(fields) => save(dialog.task, fields)}
        />
      )}
    </>
  );
}

interface BoardPickerProps {
  board: ReturnType<typeof useBoard>;
  skin: UiMode;
  onNew: () => void;
}

/** Which board is shown, and the way to a new one. */
function BoardPicker({ board: { boards, boardId, chooseBoard }, skin, onNew }: BoardPickerProps) {
  const { button, menu } = useMenuButton();
  // Until the boards are loaded the list is empty and the picker button stays away, but the button
  // for a new board is there all the same.
  const list = boards.value ?? [];
  return (
    <>
      {list.length > 0 && (
        <button type="button" className="board-pick" aria-label="Board" {...button}>
          <span className="cut">{list.find(({ id }) => id === boardId)?.name}</span>
          <Icon icon={ChevronDown} size="sm" />
        </button>
      )}
      {menu && (
        <Menu
          {...menu}
          label="Board"
          items={list.map(({ id, name }) => ({
            key: id,
            label: name,
            role: "menuitemradio",
            checked: id === boardId,
            onSelect: () => chooseBoard(id),
          }))}
        />
      )}
      {skin === "new" ? (
        <IconButton icon={Plus} label="New board" onClick={onNew} />
      ) : (
        <Button kind="quiet" small icon={Plus} title="New board" onClick={onNew}>
          Board
        </Button>
      )}
    </>
  );
}
