/*
 * Puts the board button on the rail and, when there is unread news, a dialog beside it listing the
 * events. The outer component holds the button element as its only state, and that element serves
 * both as the mark that the dialog is open and as the anchor it is placed against. The inner one
 * exists only while that state is set, so its listeners and its Escape layer last as long as the
 * dialog. Ways out of the dialog lead through one close callback, which clears the anchor.
 */
import {
  ageText,
  Button,
  Clamp,
  EmptyState,
  mergeClassNames,
  OverlayPortal,
  pushEscapeLayer,
  useOverlayPosition,
} from "@core";
import { SquareKanban } from "lucide-react";
import { useCallback, useEffect, useRef, useState } from "react";
import type { CrewlineWatchEvent } from "../../../crewline";
import { RailButton } from "./rail-button";
import { watchEventText } from "./watch-event-text";

export interface CrewlineNotificationsPopoverProps {
  active: boolean;
  unread: number;
  events: readonly CrewlineWatchEvent[];
  onOpenTask: (taskId: string) => void;
  onOpenBoard: () => void;
  onMarkAllRead: () => void;
}

/** The rail's way to the task boards: straight there, or first to what is new on them. */
export function CrewlineNotificationsPopover(props: CrewlineNotificationsPopoverProps) {
  const { active, unread, onOpenBoard } = props;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const close = useCallback(() => setAnchor(null), []);
  return (
    <>
      <RailButton
        Icon={SquareKanban}
        label="Crewline"
        active={active}
        badge={unread}
        aria-haspopup={unread > 0 || anchor ? "dialog" : undefined}
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => {
          // An open dialog is closed first, whatever the unread count. With unread at 3 a click
          // opens the dialog, with unread at 0 it goes straight to the board.
          if (anchor) close();
          else if (unread > 0) setAnchor(currentTarget);
          else onOpenBoard();
        }}
      />
      {anchor && (
        <OverlayPortal>
          <Notices {...props} anchor={anchor} onClose={close} />
        </OverlayPortal>
      )}
    </>
  );
}

interface NoticesProps extends CrewlineNotificationsPopoverProps {
  anchor: HTMLElement;
  onClose: () => void;
}

function Notices({ anchor, unread, events, onOpenTask, onOpenBoard, onMarkAllRead, onClose }: NoticesProps) {
  const popover = useRef<HTMLDivElement>(null);
  const [resizes, setResizes] = useState(0);
  // The content string differs after a window resize, a change in the number of events, or the
  // coming and going of the "Mark all read" button. With two resizes, five events and some unread
  // it is "2 5 true", and marking all read makes it "2 5 false".
  const { placed, style } = useOverlayPosition(popover, anchor, {
    placement: "right-start",
    gap: 8,
    content: `${resizes} ${events.length} ${unread > 0}`,
  });
  const now = Date.now();

  useEffect(() => {
    const leave = new AbortController();
    const { signal } = leave;
    const onPress = ({ target }: MouseEvent) => {
      // The anchor counts as inside. Otherwise the mousedown on the rail button would close the
      // dialog and the click that follows would find it closed and open it again.
      const isInside = target instanceof Node && (popover.current?.contains(target) || anchor.contains(target));
      if (!isInside) onClose();
    };
    // Listening in the capture phase sees the press even if an element further down stops its
    // propagation.
    window.addEventListener("mousedown", onPress, { capture: true, signal });
    window.addEventListener("resize", () => setResizes((count) => count + 1), { signal });
    return () => leave.abort();
  }, [anchor, onClose]);

  useEffect(
    () =>
      pushEscapeLayer("popover", (restoreFocus) => {
        // Focus goes back to the rail button only when the layer asks for it; a press outside
        // closes without moving focus.
        onClose();
        if (restoreFocus) anchor.focus();
      }),
    [anchor, onClose],
  );

  useEffect(() => {
    // Focus waits for the placement, and tabIndex -1 lets the dialog itself take it.
    if (placed) popover.current?.focus();
  }, [placed]);

  const leaveTo = (open: () => void) => () => {
    onClose();
    open();
  };

  return (
    <div
      ref={popover}
      role="dialog"
      aria-label="Crewline notifications"
      tabIndex={-1}
      className="tq-menu notices"
      style={style}
    >
      <header className="pane-head">
        <h2 className="grow cut">Crewline notifications</h2>
        {unread > 0 && (
          <Button kind="quiet" small onClick={onMarkAllRead}>
            Mark all read
          </Button>
        )}
      </header>
      <div className="notices-list scroll">
        {events.length === 0 && <EmptyState>No notifications yet.</EmptyState>}
        {events.map((event) => {
          const { title, detail } = watchEventText(event);
          return (
            <button
              key={event.id}
              type="button"
              className={mergeClassNames("item", !event.read && "unread")}
              onClick={leaveTo(() => onOpenTask(event.taskId))}
            >
              <span className="mark">{!event.read && <span className="dot" role="img" aria-label="Unread" />}</span>
              <span className="item-body">
                <span className="item-line">
                  <span className="item-title">{title}</span>
                  <time className="item-end">{ageText(event.ts, now)}</time>
                </span>
                <Clamp className="notices-detail">{detail}</Clamp>
              </span>
            </button>
          );
        })}
      </div>
      <footer className="notices-foot">
        <Button kind="quiet" onClick={leaveTo(onOpenBoard)}>
          Open Crewline board
        </Button>
      </footer>
    </div>
  );
}
