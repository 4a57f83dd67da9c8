/*
 * Renders the toolbar that arranges a list's table, with controls for saved views, filters, fields
 * and grouping, and a reset. The arrangement comes in as state, and the panels alter it by giving
 * change the part that differs or by calling the functions of saved. Arrays are replaced and not
 * edited in place. The words on the buttons, their pressed marks and the contents of the panels
 * are worked out from what comes in, so they agree without state of their own.
 */
import {
  askText,
  Button,
  Checkbox,
  Field,
  Icon,
  IconButton,
  Menu,
  mergeClassNames,
  Popover,
  Select,
  useLayerClose,
  useMenuButton,
} from "@core";
import { LONGEST_LIST_FILTER } from "@shared/list-filter-limits";
import { Columns3, Eye, ListFilter as FilterIcon, type LucideIcon, Plus, Rows3, Star, Trash2, X } from "lucide-react";
import type { ReactNode } from "react";
import type { ListColumn, ListFilter } from "../record";
import { LIST_FILTER_OPERATORS } from "./derive-list-rows";
import type { ListArrangement, SavedViews } from "./use-list-arrangement";

interface PartProps extends ListArrangement {
  columns: readonly ListColumn[];
}

/** Which items and columns the table shows, and in what order. */
export function ArrangeBar(props: PartProps) {
  const { state, columns, reset, saved } = props;
  const { filters, hiddenColumns, sort, groupBy } = state;
  // One of the four is enough to bring up Reset; sorting counts too, although this bar has no
  // control for it.
  const isArranged = filters.length > 0 || hiddenColumns.length > 0 || sort.length > 0 || groupBy !== null;
  // With 6 columns and 2 of them hidden the button reads "Fields · 4/6". The count is right only
  // while hiddenColumns holds ids of existing columns, each once.
  const shownCount = columns.length - hiddenColumns.length;
  // Undefined without grouping and also when the grouped column is gone; the button then reads
  // just "Group".
  const groupName = columns.find(({ id }) => id === groupBy)?.name;
  return (
    <div className="list-arrange" role="toolbar" aria-label="Arrange">
      <Part icon={Eye} isUsed={Boolean(saved.active)} words={saved.active?.name ?? "View"} label="Views">
        <ViewsPanel {...saved} />
      </Part>
      <Part
        icon={FilterIcon}
        isUsed={filters.length > 0}
        words={filters.length ? `Filter · ${filters.length}` : "Filter"}
        label="Filter"
        className="list-filters"
        content={filters.length}
      >
        <FilterPanel {...props} />
      </Part>
      <Part
        icon={Columns3}
        isUsed={hiddenColumns.length > 0}
        words={hiddenColumns.length ? `Fields · ${shownCount}/${columns.length}` : "Fields"}
        label="Fields"
      >
        <FieldsPanel {...props} />
      </Part>
      <GroupPart {...props} words={groupName === undefined ? "Group" : `Group: ${groupName}`} />
      <span className="grow" />
      {isArranged && (
        <Button kind="quiet" small onClick={reset}>
          Reset
        </Button>
      )}
    </div>
  );
}

interface PartButtonProps {
  icon: LucideIcon;
  words: string;
  /** Whether its part of the arrangement is in use. */
  isUsed: boolean;
}

/**
 * The rest of the props are what useMenuButton gives for its button, so the same button serves the
 * popovers of Part and the menu of GroupPart.
 */
const PartButton = ({
  icon,
  words,
  isUsed,
  ...button
}: PartButtonProps & ReturnType<typeof useMenuButton>["button"]) => (
  <Button kind="quiet" small aria-pressed={isUsed} {...button}>
    <Icon icon={icon} size="sm" />
    <span className="cut">{words}</span>
  </Button>
);

interface PartPanelProps extends PartButtonProps {
  label: string;
  className?: string;
  /**
   * Passed on to the Popover. The filter part gives its number of filters, which changes as rows
   * come and go.
   */
  content?: unknown;
  children: ReactNode;
}

/**
 * The children are mounted only while the menu is open, and inside the Popover, where ViewsPanel
 * can get at the close of its layer.
 */
function Part({ label, className, content, children, ...part }: PartPanelProps) {
  const { button, menu } = useMenuButton();
  return (
    <>
      <PartButton {...part} {...button} />
      {menu && (
        <Popover {...menu} label={label} className={className} content={content}>
          {children}
        </Popover>
      )}
    </>
  );
}

/**
 * A menu of radio entries and not a panel, since one choice holds at a time: a column or none.
 */
function GroupPart({ state: { groupBy }, change, columns, words }: PartProps & { words: string }) {
  const { button, menu } = useMenuButton();
  // The null id stands for no grouping and is checked when groupBy is null. Its key becomes an
  // empty string further down, as it has no id to use.
  const choices = [{ id: null, name: "None" }, ...columns];
  return (
    <>
      <PartButton icon={Rows3} words={words} isUsed={groupBy !== null} {...button} />
      {menu && (
        <Menu
          {...menu}
          label="Group"
          items={choices.map(({ id, name }) => ({
            key: id ?? "",
            label: name,
            role: "menuitemradio",
            checked: id === groupBy,
            onSelect: () => change({ groupBy: id }),
          }))}
        />
      )}
    </>
  );
}

/**
 * Applying a view closes the popover, while making one the default or deleting one does not, so
 * several can be tidied up in a row.
 */
function ViewsPanel({ views, active, apply, save, makeDefault, remove }: SavedViews) {
  const { close } = useLayerClose();
  const saveCurrent = async () => {
    // Closes the popover before the question for a name comes up, so the two do not stand over
    // each other. What follows runs on after the panel is gone, which works because it needs only
    // save and no state of the panel.
    close(true);
    const name = (await askText({ title: "Save current view as:", confirmLabel: "Save" }))?.trim();
    // No answer gives undefined and spaces alone give an empty string; neither saves a view.
    if (name) save(name);
  };
  return (
    <>
      {views.length === 0 && <p className="tq-menu-caption">No saved views yet.</p>}
      {views.map((view) => (
        <div key={view.id} className="tq-menu-item list-view">
          <button
            type="button"
            className={mergeClassNames("tq-menu-label cut", view === active && "strong")}
            aria-current={view === active}
            onClick={() => {
              apply(view);
              close(true);
            }}
          >
            {view.name}
          </button>
          {view.isDefault ? (
            <Icon icon={Star} size="sm" label="Default" className="list-default" />
          ) : (
            <IconButton icon={Star} size="sm" label="Set as default" onClick={() => makeDefault(view)} />
          )}
          <IconButton icon={Trash2} size="sm" label="Delete view" onClick={() => remove(view)} />
        </div>
      ))}
      <hr className="tq-menu-sep" />
      <button type="button" className="tq-menu-item" onClick={() => void saveCurrent()}>
        <span className="tq-menu-label">Save current as…</span>
      </button>
    </>
  );
}

/**
 * Filters have no id, so replacing, removing and the key of a row all go by the position in the
 * array. This works because the selects and the value field show what the state holds: when a row
 * is removed, those after it move up with their own values. An operator missing from
 * LIST_FILTER_OPERATORS still gets a value field, as only a takesValue of false takes it away.
 */
function FilterPanel({ state: { filters }, change, columns }: PartProps) {
  // Merges a part into one filter and leaves the others as they are: replace(1, { operator: "eq"
  // }) keeps the column and value of the second. A typed value therefore outlasts a switch to an
  // operator that takes none.
  const replace = (index: number, part: Partial<ListFilter>) =>
    change({ filters: filters.map((filter, at) => (at === index ? { ...filter, ...part } : filter)) });
  const add = () => {
    const [first] = columns;
    // Without columns there is nothing to filter by, and the press does nothing.
    if (first) change({ filters: [...filters, { columnId: first.id, operator: "contains", value: "" }] });
  };
  return (
    <>
      {filters.length === 0 && <p className="tq-menu-caption">No filters. Add one to narrow the list.</p>}
      {filters.map(({ columnId, operator, value }, index) => (
        <div key={index} className="list-filter">
          <Select
            aria-label="Column"
            value={columnId}
            options={columns.map(({ id, name }) => ({ value: id, label: name }))}
            onChange={(id) => replace(index, { columnId: id })}
          />
          <Select
            aria-label="Operator"
            value={operator}
            options={LIST_FILTER_OPERATORS}
            onChange={(chosen) => replace(index, { operator: chosen })}
          />
          {LIST_FILTER_OPERATORS.find((known) => known.value === operator)?.takesValue === false ? (
            <span />
          ) : (
            <Field
              aria-label="Value"
              placeholder="value"
              value={value}
              maxLength={LONGEST_LIST_FILTER}
              onChange={({ target }) => replace(index, { value: target.value })}
            />
          )}
          <IconButton
            icon={X}
            size="sm"
            label="Remove filter"
            onClick={() => change({ filters: filters.toSpliced(index, 1) })}
          />
        </div>
      ))}
      <button type="button" className="tq-menu-item" onClick={add}>
        <Icon icon={Plus} size="sm" />
        <span className="tq-menu-label">Add filter</span>
      </button>
    </>
  );
}

/**
 * The state lists what is hidden while the boxes tell what is shown, so a box is checked when its
 * id is not in hiddenColumns.
 */
function FieldsPanel({ state: { hiddenColumns }, change, columns }: PartProps) {
  const toggle = (id: string, isShown: boolean) => {
    // With columns a, b and c and b hidden, unchecking a gives [b, a], which is 2 of 3 and goes
    // through. Unchecking c as well would give 3 of 3, so no change is made and its box stays
    // checked.
    const hidden = isShown ? hiddenColumns.filter((known) => known !== id) : [...hiddenColumns, id];
    // One column always shows.
    if (hidden.length < columns.length) change({ hiddenColumns: hidden });
  };
  return columns.map(({ id, name }) => (
    <Checkbox
      key={id}
      className="tq-menu-item"
      checked={!hiddenColumns.includes(id)}
      onChange={(isShown) => toggle(id, isShown)}
    >
      {name}
    </Checkbox>
  ));
}
