/*
 * Shows the controls a user presses, fills in, switches or chooses from, one row for each control
 * and mostly one column for each state. Hover, focus and pressed are not real: a `data-force`
 * attribute stands for them, and it works only once `allowForcedStates` has widened the style
 * rules. Controls that take a value and a change handler get small components with their own
 * state, so every cell can be tried without changing its neighbours.
 */
import { Bookmark } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Button, type ButtonProps } from "../button";
import { Checkbox } from "../checkbox";
import { Chip } from "../chip";
import { Field } from "../field";
import { FieldNote } from "../field-note";
import { IconButton } from "../icon-button";
import { Radio } from "../radio";
import { SearchField } from "../search-field";
import { Segmented } from "../segmented";
import { Select } from "../select";
import { Slider } from "../slider";
import { Switch } from "../switch";
import { Tabs } from "../tabs";
import { FORCED, SheetHead, SheetRow, WideRow } from "./sheet-row";

/**
 * Each entry becomes one row, and `look` is spread into all six of its buttons. The running button
 * gets no children and shows `busyLabel` instead, so each entry needs both texts.
 */
const BUTTONS: { name: string; label: string; busyLabel: string; look: ButtonProps }[] = [
  { name: "Next step", label: "Allow once", busyLabel: "Allowing...", look: { kind: "primary" } },
  { name: "Other step", label: "Retry", busyLabel: "Retrying...", look: {} },
  { name: "Quiet", label: "2 tools", busyLabel: "Loading...", look: { kind: "quiet" } },
  { name: "Destructive", label: "Log out", busyLabel: "Logging out...", look: { kind: "danger" } },
  { name: "Destructive, confirmed", label: "Delete", busyLabel: "Deleting...", look: { kind: "destroy" } },
  { name: "Small", label: "Stop", busyLabel: "Stopping...", look: { small: true } },
];

export function ButtonRows() {
  // Cells stand in the order of the head's columns, and the icon button below repeats that order
  // by hand. A new state therefore has to be added to the head and to both lists. The first
  // `force` is undefined, which leaves the attribute off and gives the default look.
  return (
    <>
      <SheetHead title="Does something" columns={["Default", "Hover", "Focus", "Pressed", "Disabled", "Running"]} />
      {BUTTONS.map(({ name, label, busyLabel, look }) => (
        <SheetRow
          key={name}
          name={name}
          cells={[
            ...[undefined, FORCED.hover, FORCED.focus, FORCED.pressed].map((force) => (
              <Button {...look} data-force={force} key={force}>
                {label}
              </Button>
            )),
            <Button {...look} disabled key="disabled">
              {label}
            </Button>,
            <Button {...look} busy busyLabel={busyLabel} key="busy" />,
          ]}
        />
      ))}
      <SheetRow
        name="Icon button"
        cells={[
          ...[undefined, FORCED.hover, FORCED.focus, FORCED.pressed].map((force) => (
            <IconButton icon={Bookmark} label="Bookmark" data-force={force} key={force} />
          )),
          <IconButton icon={Bookmark} label="Bookmark" disabled key="disabled" />,
          <IconButton icon={Bookmark} label="Bookmark" busy key="busy" />,
        ]}
      />
    </>
  );
}

/**
 * The second label is long, to show how a closed select copes with it. Samples name an agent by
 * its value, so "moselle" picks the long one.
 */
const AGENTS = [
  { value: "almanac", label: "almanac" },
  { value: "moselle", label: "moselle-north-slope-rollout" },
];

/**
 * Keeps the typed text, because the field shows only the `value` it is handed. `initial` counts at
 * the first drawing alone, and the remaining properties go to the field unchanged.
 */
function SearchSample({ initial = "", ...rest }: { initial?: string; disabled?: boolean; "aria-invalid"?: boolean }) {
  const [text, setText] = useState(initial);
  return <SearchField label="Search people" placeholder="Search people…" value={text} onChange={setText} {...rest} />;
}

/**
 * Does for the select what `SearchSample` does for the search field. `initial` has to be a value
 * from `AGENTS`, not a label.
 */
function SelectSample({ initial = "", ...rest }: { initial?: string; disabled?: boolean; "aria-invalid"?: boolean }) {
  const [agent, setAgent] = useState(initial);
  const choice = { options: AGENTS, value: agent, onChange: setAgent };
  return <Select aria-label="Agent" placeholder="Choose an agent" {...choice} {...rest} />;
}

/** The state belongs to the box around the input, which the pieces give no attribute of its own. */
const Forced = ({ force, children }: { force: string; children: ReactNode }) => (
  <span className="sheet-forced" ref={(cell) => cell?.firstElementChild?.setAttribute("data-force", force)}>
    {children}
  </span>
);

/**
 * Adds only the reason below the field. The caller must set `aria-invalid` on the field itself, as
 * the three uses in `FieldRows` do, or the field is not marked as refused.
 */
const refused = (field: ReactNode, reason: string) => (
  <>
    {field}
    <FieldNote error>{reason}</FieldNote>
  </>
);

/**
 * The text field takes `data-force` directly and keeps its own text through `defaultValue`. The
 * search field and the select are wrapped in `Forced`, which writes the attribute on their
 * outermost element.
 */
export function FieldRows() {
  // No visible label stands beside these fields, so the name for assistive technology is given
  // here once for the whole row.
  const field = { "aria-label": "Name", placeholder: "Channel name" };
  return (
    <>
      <SheetHead title="Takes an answer" columns={["Empty", "Hover", "Focus", "Filled", "Disabled", "Refused"]} />
      <SheetRow
        name="Text field"
        cells={[
          <Field {...field} key="empty" />,
          <Field {...field} data-force={FORCED.hover} key="hover" />,
          <Field {...field} data-force={FORCED.focus} key="focus" />,
          <Field {...field} defaultValue="frost-alerts" key="filled" />,
          <Field {...field} disabled key="disabled" />,
          refused(<Field {...field} defaultValue="Frost alerts" aria-invalid />, "No blanks or capitals"),
        ]}
      />
      <SheetRow
        name="Search field"
        cells={[
          <SearchSample key="empty" />,
          <Forced force={FORCED.hover} key="hover">
            <SearchSample />
          </Forced>,
          <Forced force={FORCED.focus} key="focus">
            <SearchSample />
          </Forced>,
          <SearchSample initial="Oertzen" key="filled" />,
          <SearchSample disabled key="disabled" />,
          refused(<SearchSample initial="ma*" aria-invalid />, "Letters and digits only"),
        ]}
      />
      <SheetRow
        name="Select"
        cells={[
          <SelectSample key="empty" />,
          <Forced force={FORCED.hover} key="hover">
            <SelectSample initial="almanac" />
          </Forced>,
          <Forced force={FORCED.focus} key="focus">
            <SelectSample initial="almanac" />
          </Forced>,
          <SelectSample initial="moselle" key="filled" />,
          <SelectSample initial="almanac" disabled key="disabled" />,
          refused(<SelectSample aria-invalid />, "Needed to go on"),
        ]}
      />
    </>
  );
}

/** What can be on or off, drawn for each of the sheet's columns. */
const SWITCHED: {
  /**
   * Serves as the row's title, its React key and the word `Switched` searches by, so no two
   * entries may share a name.
   */
  name: string;
  /**
   * The caller owns the on or off state and passes it in with its setter, so these functions hold
   * none themselves. `state` carries what makes the columns differ.
   */
  draw: (on: boolean, change: (on: boolean) => void, state: { disabled?: boolean; "data-force"?: string }) => ReactNode;
}[] = [
  {
    name: "Checkbox",
    draw: (on, change, state) => (
      <Checkbox checked={on} onChange={change} {...state}>
        Follow thread
      </Checkbox>
    ),
  },
  {
    name: "Switch",
    draw: (on, change, state) => <Switch label="Underline links" checked={on} onChange={change} {...state} />,
  },
  {
    name: "Filter chip",
    draw: (on, change, state) => (
      <Chip pressed={on} onChange={change} {...state}>
        Messages
      </Chip>
    ),
  },
];

interface SwitchedProps {
  of: string;
  initial?: boolean;
  disabled?: boolean;
  "data-force"?: string;
}

/**
 * Taking out `of` and `initial` leaves just `disabled` and `data-force` in `state`, which is what
 * `draw` expects.
 */
function Switched({ of, initial = false, ...state }: SwitchedProps) {
  const [on, setOn] = useState(initial);
  // The setter is handed over as the change handler, so a click turns this one cell on or off. A
  // name without an entry yields undefined instead of an error.
  return SWITCHED.find(({ name }) => name === of)?.draw(on, setOn, state);
}

export function SwitchedRows() {
  // Hover is set from outside by `Forced`, on the outermost element, whereas focus is handed to
  // the piece as a property. The last row has one sample only: three blank cells push the partly
  // checked box into the fourth column, "On".
  return (
    <>
      <SheetHead title="Is on or off" columns={["Off", "Hover", "Focus", "On", "Disabled", "Disabled, on"]} />
      {SWITCHED.map(({ name }) => (
        <SheetRow
          key={name}
          name={name}
          cells={[
            <Switched of={name} key="off" />,
            <Forced force={FORCED.hover} key="hover">
              <Switched of={name} />
            </Forced>,
            <Switched of={name} data-force={FORCED.focus} key="focus" />,
            <Switched of={name} initial key="on" />,
            <Switched of={name} disabled key="disabled" />,
            <Switched of={name} disabled initial key="disabled-on" />,
          ]}
        />
      ))}
      <SheetRow
        name="Checkbox, some"
        cells={[
          "",
          "",
          "",
          <Checkbox checked="some" key="some">
            All channels
          </Checkbox>,
        ]}
      />
    </>
  );
}

const DENSITIES = [
  { value: "compact", label: "Compact" },
  { value: "comfy", label: "Comfortable" },
  { value: "roomy", label: "Roomy" },
];
/**
 * Only one option has a count, so options with and without a number stand side by side.
 */
const SHOWN = [
  { value: "all", label: "All" },
  { value: "people", label: "People", count: 2 },
  { value: "agents", label: "Agents" },
];
/**
 * Covers a tab with a count and one that cannot be chosen beside the plain ones.
 */
const TABS = [
  { value: "messages", label: "Messages" },
  { value: "topics", label: "Topics" },
  { value: "lists", label: "Lists" },
  { value: "canvas", label: "Canvas" },
  { value: "tasks", label: "Tasks", count: 3 },
  { value: "config", label: "Config", disabled: true },
];

/**
 * `sheet` goes into the names of the radio buttons. The browser groups radios by name, and the
 * page holds two sheets, so with a shared name a choice in the dark sheet would clear the one in
 * the light sheet. The names "dark-role" and "light-role" keep them apart.
 */
export function ChoiceRows({ sheet }: { sheet: string }) {
  const [density, setDensity] = useState("comfy");
  const [shown, setShown] = useState("all");
  // Drives the first pair of radios. The disabled pair has a group name of its own and a fixed
  // choice, so it never follows this state.
  const [role, setRole] = useState("user");
  const [tab, setTab] = useState("messages");
  const [weight, setWeight] = useState(5);
  // Spread into both density controls, so the disabled one follows whatever is chosen in the
  // other.
  const densities = { label: "Density", options: DENSITIES, value: density, onChange: setDensity };
  return (
    <>
      <SheetHead title="One of several" />
      <WideRow name="Segmented control">
        <Segmented {...densities} />
        <Segmented {...densities} disabled />
      </WideRow>
      <WideRow name="In a head or a toolbar">
        <Segmented quiet label="Show" options={SHOWN} value={shown} onChange={setShown} />
      </WideRow>
      <WideRow name="Radio button">
        <Radio name={`${sheet}-role`} checked={role === "user"} onChange={() => setRole("user")}>
          User
        </Radio>
        <Radio name={`${sheet}-role`} checked={role === "admin"} onChange={() => setRole("admin")}>
          Admin
        </Radio>
        <Radio name={`${sheet}-fixed`} checked disabled>
          User
        </Radio>
        <Radio name={`${sheet}-fixed`} checked={false} disabled>
          Admin
        </Radio>
      </WideRow>
      <WideRow name="Slider">
        <Slider label="Importance:" min={1} max={10} value={weight} onChange={setWeight} />
      </WideRow>
      <WideRow name="Tabs">
        <Tabs label="Channel" tabs={TABS} value={tab} onChange={setTab} />
      </WideRow>
    </>
  );
}
