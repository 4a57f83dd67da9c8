/*
 * Renders a project's sidebar row with its actions and, while the project is active, the items
 * under it. The parent decides what is active, busy or open and passes the items as a function.
 * The one state kept here is whether the search field is wanted, which that function receives.
 */
import { Icon, IconButton, mergeClassNames, Tooltip } from "@core";
import { Folder, FolderGit2, FolderOpen, Plus, Search, Settings, Trash2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { NeedsYouMark } from "../rows/needs-you-mark";
import { RowButton } from "../rows/row-buttons";
import { SidebarRow } from "../rows/sidebar-row";
import type { AgentProject } from "./use-agent-projects";

export interface ProjectRowProps {
  project: AgentProject;
  /**
   * An active row is highlighted itself while no item of it is open; with one open it takes the
   * class "open" instead, so the highlight is left to the item.
   */
  active: boolean;
  /** One of its conversations or sessions is on screen. */
  itemOpen: boolean;
  /** A folder of this computer belongs to it. */
  bound: boolean;
  needsYou: boolean;
  isNewMenuOpen: boolean;
  /**
   * Marks the row as busy and disables its delete button, so that a running deletion is not
   * started twice.
   */
  busy: boolean;
  onOpen: () => void;
  /**
   * Gets the plus button itself, at which the parent anchors the menu.
   */
  onNew: (button: HTMLElement) => void;
  /**
   * Without it the settings button is left out.
   */
  onSettings?: () => void;
  onDelete: () => void;
  /** What the open project holds; told whether its search field is wanted. */
  children: (searchable: boolean) => ReactNode;
}

/** A project; the active one is unfolded. */
export function ProjectRow(props: ProjectRowProps) {
  const { project, active, itemOpen, bound, needsYou, isNewMenuOpen, busy, onSettings } = props;
  const { name } = project;
  const [searchable, setSearchable] = useState(false);
  // The row stays mounted when its project folds, so the wish to search would outlast it. Setting
  // state during the render makes React render again at once, and the check of searchable ends
  // that after one round.
  if (!active && searchable) setSearchable(false);
  return (
    <>
      <SidebarRow
        mark={<ProjectIcon bound={bound} open={active} />}
        label={<span title={name}>{name}</span>}
        aria-label={name}
        aria-expanded={active}
        aria-busy={busy || undefined}
        active={active && !itemOpen}
        className={mergeClassNames(active && itemOpen && "open")}
        data-testid="project-row"
        trailing={needsYou && <NeedsYouMark />}
        actions={() => (
          <>
            <IconButton
              icon={Plus}
              size="sm"
              label={`New in ${name}`}
              tooltip="New in this project"
              aria-haspopup="menu"
              aria-expanded={isNewMenuOpen}
              data-project-new=""
              onClick={({ currentTarget }) => props.onNew(currentTarget)}
            />
            {active && (
              <IconButton
                icon={Search}
                size="sm"
                label="Search this project"
                aria-pressed={searchable}
                onClick={() => setSearchable(!searchable)}
              />
            )}
            {onSettings && (
              <RowButton
                icon={Settings}
                tooltip="Project settings"
                label={`Settings of ${name}`}
                onClick={onSettings}
              />
            )}
            <RowButton
              icon={Trash2}
              tooltip="Delete project"
              label={`Delete project ${name}`}
              disabled={busy}
              onClick={props.onDelete}
            />
          </>
        )}
        onClick={props.onOpen}
      />
      {active && (
        <div className="project-items" data-testid="project-items">
          {props.children(searchable)}
        </div>
      )}
    </>
  );
}

function ProjectIcon({ bound, open }: { bound: boolean; open: boolean }) {
  // A bound folder has one icon whether the project is open or not.
  if (!bound) return <Icon icon={open ? FolderOpen : Folder} />;
  return (
    <Tooltip label="A folder on this computer is bound to this project">
      <span className="mark">
        <Icon icon={FolderGit2} />
      </span>
    </Tooltip>
  );
}
