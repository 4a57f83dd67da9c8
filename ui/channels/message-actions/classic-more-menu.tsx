/*
 * Shows the actions that the classic toolbar leaves out, as a menu inside a dialog that traps the
 * focus. Each item calls its action directly, and only Escape calls onClose here, so closing after
 * a choice is up to the owner.
 */
import { Busy, FocusTrapDialog, Icon } from "@core";
import { Forward, ListPlus, type LucideIcon, SquareCheck, Workflow } from "lucide-react";
import type { MessageRowActions } from "./message-row-actions";
import { useToolbarRovingFocus } from "./use-toolbar-roving-focus";

export interface ClassicMoreMenuProps {
  actions: MessageRowActions;
  /**
   * While false, saving to a list and creating a task are disabled; forwarding and automating are
   * not.
   */
  isSent: boolean;
  canCreateTask: boolean;
  /**
   * Has an effect only if canCreateTask is true, as the item is otherwise not drawn.
   */
  isPreparingTask: boolean;
  onClose: () => void;
}

interface ItemProps {
  icon: LucideIcon;
  label: string;
  /**
   * Done with aria-disabled and a dropped click handler, because a button with the real disabled
   * attribute cannot hold the focus.
   */
  disabled?: boolean;
  /** Keeps the focus while its action runs and answers no press. */
  busy?: boolean;
  onSelect: () => void;
}

const Item = ({ icon, label, disabled, busy, onSelect }: ItemProps) => (
  <button
    type="button"
    role="menuitem"
    className="tq-menu-item"
    disabled={disabled}
    aria-disabled={busy || undefined}
    aria-busy={busy || undefined}
    onClick={busy ? undefined : onSelect}
  >
    {busy ? <Busy /> : <Icon icon={icon} />}
    <span className="tq-menu-label" aria-live={busy ? "polite" : undefined}>
      {label}
    </span>
  </button>
);

/** What the classic toolbar has no room for. It stays while the task dialog is prepared. */
export function ClassicMoreMenu({ actions, isSent, canCreateTask, isPreparingTask, onClose }: ClassicMoreMenuProps) {
  // The ref and the handlers go on the same element, the one with the menu role that directly
  // wraps the items.
  const { toolbarRef, ...handlers } = useToolbarRovingFocus<HTMLDivElement>();
  return (
    <FocusTrapDialog role="dialog" aria-modal="true" aria-label="More message actions" onEscapeKeyDown={onClose}>
      <div ref={toolbarRef} className="tq-menu" role="menu" aria-label="More message actions" {...handlers}>
        <Item icon={Forward} label="Forward message…" onSelect={actions.forward} />
        <Item icon={ListPlus} label="Save to list…" disabled={!isSent} onSelect={actions.saveToList} />
        {actions.automateEvent && (
          <Item icon={Workflow} label="Automate this event…" onSelect={actions.automateEvent} />
        )}
        {canCreateTask && (
          <Item
            icon={SquareCheck}
            label={isPreparingTask ? "Preparing task…" : "Create task"}
            disabled={!isSent}
            busy={isPreparingTask}
            onSelect={actions.createTask}
          />
        )}
      </div>
    </FocusTrapDialog>
  );
}
