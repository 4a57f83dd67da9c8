/*
 * Shows one form as an entry of a list, with its state, its counts and its task defaults. It
 * changes nothing itself: each button or menu entry calls a callback, and the new state arrives
 * with the next `form`.
 */
import { Button, Clamp, countText, Icon, IconButton, LinkButton, Menu, StateLabel, useMenuButton } from "@core";
import { ClipboardList, Ellipsis, Globe, GlobeLock, Inbox, Trash2 } from "lucide-react";
import type { CrewlineForm } from "../../../crewline";

export interface FormCardProps {
  form: CrewlineForm;
  onPreview: () => void;
  onEdit: () => void;
  /**
   * Reached in two ways, from the menu and from the submission count.
   */
  onSubmissions: () => void;
  /**
   * Serves both directions, so the caller has to read `isPublished` to know whether to publish or
   * withdraw.
   */
  onPublish: () => void;
  /**
   * Called as soon as the menu entry is chosen; asking for confirmation is up to the caller.
   */
  onDelete: () => void;
}

export function FormCard({ form, onPreview, onEdit, onSubmissions, onPublish, onDelete }: FormCardProps) {
  // The priority shows only when the form creates tasks, and reads "medium" where none is stored,
  // the same default that the builder's draft starts with.
  const { name, description, isPublished, fields, submissionCount, createsTask, defaultPriority, defaultLabels } = form;
  // `button` goes onto the icon button that opens the menu. `menu` holds the props for the menu
  // itself, which is rendered only while they are there.
  const { button, menu } = useMenuButton();
  return (
    <li className="item form-item">
      <Icon icon={ClipboardList} className="mark" />
      <div className="item-body">
        <span className="item-line">
          <b className="item-title">{name}</b>
          <StateLabel tone={isPublished ? "ok" : undefined}>{isPublished ? "Published" : "Draft"}</StateLabel>
          <IconButton icon={Ellipsis} label={`More for ${name}`} {...button} />
        </span>
        {menu && (
          <Menu
            {...menu}
            label={name}
            placement="bottom-end"
            items={[
              {
                key: "publish",
                label: isPublished ? "Unpublish" : "Publish",
                icon: isPublished ? GlobeLock : Globe,
                onSelect: onPublish,
              },
              { key: "submissions", label: "View submissions", icon: Inbox, onSelect: onSubmissions },
              { key: "delete", label: "Delete", icon: Trash2, danger: true, separatorBefore: true, onSelect: onDelete },
            ]}
          />
        )}
        {description && (
          <Clamp as="p" className="form-said">
            {description}
          </Clamp>
        )}
        <div className="facts">
          <span>{countText(fields.length, "field")}</span>
          <LinkButton onClick={onSubmissions}>{countText(submissionCount, "submission")}</LinkButton>
          {createsTask && <span>{`auto-task: ${defaultPriority ?? "medium"}`}</span>}
          {defaultLabels.map((label) => (
            <span key={label} className="faint">
              {label}
            </span>
          ))}
        </div>
        <div className="acts">
          <Button small onClick={onPreview}>
            Preview
          </Button>
          <Button small onClick={onEdit}>
            Edit
          </Button>
        </div>
      </div>
    </li>
  );
}
