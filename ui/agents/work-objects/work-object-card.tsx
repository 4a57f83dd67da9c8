/*
 * Draws any work object from its fields alone and keeps no state. Presses go up to the owner with
 * the action's id, and the owner decides what they do. Refreshing is the owner's work as well; the
 * card only shows that it is under way.
 */
import { Icon } from "@core";
import { FileText, type LucideIcon, ShieldAlert, SquareCheck, Workflow } from "lucide-react";
import type { ReactNode } from "react";
import { RichBlockButton, ToneTag } from "../rich-blocks";
import type { WorkObjectType } from "../text/link-policy";
import type { WorkObject } from "./work-object";
import "./work-objects.css";

/**
 * Each type needs an icon here, or the Record does not compile.
 */
const ICONS: Record<WorkObjectType, LucideIcon> = {
  task: SquareCheck,
  run: Workflow,
  approval: ShieldAlert,
  deliverable: FileText,
};

export interface WorkObjectCardProps {
  object: WorkObject;
  /**
   * Gets the object as the card was given it, which may differ from the stored one: the embed
   * empties the primary actions while it shows an approval.
   */
  onAction: (actionId: string, object: WorkObject) => void;
  /**
   * Without it there is no Refresh button, even on an object that can be refreshed.
   */
  onRefresh?: () => void;
  /**
   * Disables the Refresh button, so a second press cannot start another load meanwhile.
   */
  refreshing?: boolean;
  /**
   * Stands between the fields and the buttons; the embed puts the approval's own controls there.
   */
  children?: ReactNode;
}

/** A task, run, approval or deliverable, with what one can do about it. */
export function WorkObjectCard({ object, onAction, onRefresh, refreshing, children }: WorkObjectCardProps) {
  // An object that is not live gets the "Snapshot" tag and no Refresh button.
  const { entity_type: type, display_id: displayId, title, status, fields, actions, is_refreshable: live } = object;
  // Only the first primary action stands out. A task with Open and Copy link gets a "primary" and
  // a "ghost" button; a decided approval has just the "ghost" one.
  const buttons = [
    ...actions.primary.map((action, index) => ({ ...action, variant: index === 0 ? "primary" : "secondary" })),
    ...actions.overflow.map((action) => ({ ...action, variant: "ghost" })),
  ];
  // Fields and buttons are keyed by their position, so two with the same label or id do not clash.
  // The row of buttons is left out when it would be empty.
  return (
    <section className="obj work-object" aria-label={title} data-testid="work-object-card" data-entity={type}>
      <span className="gut">
        <Icon icon={ICONS[type]} />
      </span>
      <div className="work-object-head">
        <span className="object-kind">{type}</span>
        {displayId && <ToneTag className="mono">{displayId}</ToneTag>}
        {!live && <ToneTag title="Point-in-time snapshot">Snapshot</ToneTag>}
        <span className="grow" />
        {status && (
          <ToneTag shape="pill" tone={status.tone}>
            {status.label}
          </ToneTag>
        )}
      </div>
      <div className="obj-title">
        <b className="cut grow" title={title}>
          {title}
        </b>
      </div>
      {fields.length > 0 && (
        <dl className="pairs">
          {fields.map(({ label, value }, index) => (
            <div key={index} className="pair">
              <dt>{label}</dt>
              <dd className="cut" title={value}>
                {value}
              </dd>
            </div>
          ))}
        </dl>
      )}
      {children}
      {(buttons.length > 0 || (live && onRefresh)) && (
        <div className="obj-acts">
          {buttons.map(({ id, label, variant }, index) => (
            <RichBlockButton key={index} variant={variant} size="md" onClick={() => onAction(id, object)}>
              {label}
            </RichBlockButton>
          ))}
          {live && onRefresh && (
            <RichBlockButton variant="ghost" size="md" disabled={refreshing} onClick={onRefresh}>
              {refreshing ? "Refreshing" : "Refresh"}
            </RichBlockButton>
          )}
        </div>
      )}
    </section>
  );
}
