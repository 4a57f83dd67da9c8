/*
 * Shows the larger parts that do not fit a row of states: menus, dialogs, toasts, loading shapes,
 * empty and failed views. Most stand in the page as plain samples whose buttons do nothing.
 * `TryThem` opens the working versions instead, and reports an answer or a chosen menu entry in a
 * toast. Both ways draw the message menu from the same list, so the sample and the real menu show
 * the same entries.
 */
import {
  Bookmark,
  Hash,
  Link,
  MessageSquareReply,
  PencilLine,
  Pin,
  RotateCw,
  SmilePlus,
  SquareCheck,
  Trash2,
} from "lucide-react";
import { type ReactNode, useState } from "react";
import { askConfirm, askText, showNotice } from "../../overlay/ask";
import { Menu } from "../../overlay/menu";
import { type MenuItem, MenuRows } from "../../overlay/menu-rows";
import { QuestionCard } from "../../overlay/question-dialog";
import { useMenuButton } from "../../overlay/use-menu-button";
import { EmptyState, FailedState } from "../blank";
import { Bones } from "../bones";
import { Busy } from "../busy";
import { Button } from "../button";
import { Count } from "../count";
import { Field } from "../field";
import { Labelled } from "../labelled";
import { ProgressBar } from "../progress-bar";
import { Row } from "../row";
import { Select } from "../select";
import { ShownOnce } from "../shown-once";
import { showToast, Toast } from "../toast";

/**
 * The entries have no `onSelect`, since the sample menu only shows them; `TryThem` adds one to a
 * copy of each. Between them they cover a hint, a disabled entry, a dangerous one and separators,
 * so keep one of each when changing the list.
 */
const MESSAGE_ACTIONS: MenuItem[] = [
  { key: "react", icon: SmilePlus, label: "Add reaction...", hint: "R" },
  { key: "reply", icon: MessageSquareReply, label: "Reply in thread", hint: "T" },
  { key: "save", icon: Bookmark, label: "Save for later", hint: "A" },
  { key: "copy", icon: Link, label: "Copy link", hint: "L", disabled: true },
  { key: "pin", icon: Pin, label: "Pin message", separatorBefore: true },
  { key: "task", icon: SquareCheck, label: "Create task" },
  { key: "delete", icon: Trash2, label: "Delete message...", danger: true, separatorBefore: true },
];

/**
 * Two radio groups in one flat list. An entry with `captionBefore` starts a group, and each group
 * has one checked entry: "all" under "Show" and "default" under "Sort by". No handler is attached,
 * so the marks stay where they are.
 */
const FILTERS: MenuItem[] = [
  { key: "all", label: "All conversations", role: "menuitemradio", checked: true, captionBefore: "Show" },
  { key: "unread", label: "Unreads only", role: "menuitemradio" },
  {
    key: "default",
    label: "Default (pinned first)",
    role: "menuitemradio",
    checked: true,
    captionBefore: "Sort by",
    separatorBefore: true,
  },
  { key: "name", label: "A to Z", role: "menuitemradio" },
];

/**
 * The select in `SheetParts` starts at "lato", so an entry with that value has to remain.
 */
const FONTS = [
  { value: "lato", label: "Lato (default)" },
  { value: "inter", label: "Inter" },
  { value: "system", label: "System" },
];

/**
 * `column` adds a class for the parts that need the other layout; without it the section has the
 * plain one. The title is a second-level heading, so every part can be reached by heading.
 */
function SheetPart({ title, column, children }: { title: string; column?: boolean; children: ReactNode }) {
  return (
    <section className={column ? "sheet-part column" : "sheet-part"}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

/** Opens the real ones, to try them with keyboard and pointer. */
function TryThem() {
  // `button` holds the properties that tie the small button to its menu. `menu` is empty while the
  // menu is closed, so the `Menu` below exists only while it is open, and it receives its
  // remaining properties from there.
  const { button, menu } = useMenuButton();
  // Takes any kind of answer, because the confirm dialog, the text dialog and the menu do not give
  // the same type. The template turns it into text: choosing the last menu entry shows "Answered:
  // delete".
  const told = (answer: unknown) => showToast(`Answered: ${answer}`, { tone: "ok" });
  // `as const` keeps `variant` as the exact word "destructive"; without it the type would widen to
  // any string.
  const confirm = { title: "Delete message?", message: "This cannot be undone.", variant: "destructive" } as const;
  // Confirm and Text wait for the answer before the toast is shown, so it appears only once the
  // dialog has given its result. In the menu, each item is spread into a new object before
  // `onSelect` is added, which leaves the shared list as it was for the sample menu.
  return (
    <div className="acts">
      <Button small {...button}>
        Menu
      </Button>
      <Button small onClick={async () => told(await askConfirm(confirm))}>
        Confirm
      </Button>
      <Button small onClick={async () => told(await askText("New name"))}>
        Text
      </Button>
      <Button small onClick={() => showNotice("The file is too large.\nAt most 25 MB can be sent.")}>
        Notice
      </Button>
      <Button
        small
        onClick={() => showToast("Could not upload", { tone: "danger", action: { label: "Retry", run() {} } })}
      >
        Toast
      </Button>
      {menu && (
        <Menu
          label="Message actions"
          items={MESSAGE_ACTIONS.map((item) => ({ ...item, onSelect: () => told(item.key) }))}
          {...menu}
        />
      )}
    </div>
  );
}

/**
 * The two sample menus differ in `highlighted`: 1 is a position in the first list, while -1 is a
 * position in no list and so marks no entry. The dialogs are drawn as bare cards within the page,
 * which lets both be seen at once without covering anything.
 */
export function SheetParts() {
  // The font select is the only sample here that keeps a choice. The text field below it has a
  // `defaultValue` and so looks after its own text.
  const [font, setFont] = useState("lato");
  // The three inner blocks are the columns of the layout, so a part's place in the code decides
  // where it stands. The progress bars show one with a known value and one without, and the rows
  // cover the active, unread and overlong cases.
  return (
    <div className="sheet-parts">
      <div>
        <SheetPart title="Menu">
          <div className="tq-menu" role="menu" aria-label="Message actions">
            <MenuRows items={MESSAGE_ACTIONS} highlighted={1} />
          </div>
          <div className="tq-menu" role="menu" aria-label="Filter and sort">
            <MenuRows items={FILTERS} highlighted={-1} />
          </div>
        </SheetPart>
        <SheetPart title="Progress" column>
          <ProgressBar label="Uploading night-14.png" value={0.62} />
          <ProgressBar label="Connecting to the station" />
          <div className="turn">
            <Busy size="lg" label="Loading" />A whole view, after 200 ms
          </div>
        </SheetPart>
        <SheetPart title="Try them">
          <TryThem />
        </SheetPart>
      </div>
      <div>
        <SheetPart title="Confirm dialog">
          <QuestionCard
            danger
            icon={Trash2}
            title="Delete message?"
            message="This message will be permanently deleted from the channel. This cannot be undone."
            answers={
              <>
                <Button>Cancel</Button>
                <Button kind="destroy">Delete</Button>
              </>
            }
          />
          <QuestionCard
            icon={RotateCw}
            title="Restart station 14 Kellerweg?"
            message="It measures nothing for about 40 seconds."
            answers={
              <>
                <Button>Cancel</Button>
                <Button kind="primary">Restart</Button>
              </>
            }
          />
        </SheetPart>
        <SheetPart title="Messages, loading" column>
          <Bones shape="messages" label="Loading messages..." />
        </SheetPart>
        <SheetPart title="Fields with a name">
          <Labelled label="Font">
            <Select options={FONTS} value={font} onChange={setFont} />
          </Labelled>
          <Labelled label="Channel name" error="No blanks or capitals">
            <Field defaultValue="Frost alerts" />
          </Labelled>
        </SheetPart>
      </div>
      <div>
        <SheetPart title="Toast">
          <Toast tone="ok">Link copied</Toast>
          <Toast>Message not loaded — it may be older than recent history</Toast>
          <Toast
            tone="danger"
            action={
              <Button kind="quiet" small>
                Retry
              </Button>
            }
          >
            Could not upload night-14.png
          </Toast>
        </SheetPart>
        <SheetPart title="Nothing there" column>
          <EmptyState icon={PencilLine} action={<Button>Write a message</Button>}>
            Messages you start but do not send wait here.
          </EmptyState>
        </SheetPart>
        <SheetPart title="Did not load" column>
          <FailedState onRetry={() => {}}>The tasks could not be loaded: the server did not answer.</FailedState>
        </SheetPart>
        <SheetPart title="Shown only once">
          <ShownOnce title="Signing secret — copy now" text="whsec_7b2e91c04fd84a6ea1f0c3d9" onDismiss={() => {}}>
            Whoever has it can pass for this workspace.
          </ShownOnce>
        </SheetPart>
        <SheetPart title="Table, loading">
          <Bones shape="table" label="Loading tasks..." columns={["Task", "Agent", "State", "Due"]} />
        </SheetPart>
        <SheetPart title="Rows" column>
          <div className="narrow">
            <Row icon={Hash} label="frost-alerts" active onClick={() => {}} />
            <Row icon={Hash} label="field-support" unread trailing={<Count value={3} />} onClick={() => {}} />
            <Row icon={Hash} label="moselle-north-slope-rollout-spring-planning" onClick={() => {}} />
          </div>
        </SheetPart>
      </div>
    </div>
  );
}
