/*
 * Renders a line of tabs and, apart from it, the panel that belongs to the chosen one. The caller
 * holds the value and hands it to both; a click or a move from useRoving goes out through
 * `onChange`. Tabs and panel find each other by ids built from one shared `id`, so neither needs a
 * reference to the other.
 */
import type { LucideIcon } from "lucide-react";
import { type ComponentProps, type ReactNode, useEffect, useId, useRef } from "react";
import { Count } from "./count";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";
import { useRoving } from "./use-roving";

export interface Tab<V> {
  /**
   * Serves as the React key and as part of the button's id, so it must be unique within the line.
   */
  value: V;
  label: ReactNode;
  icon?: LucideIcon;
  count?: number;
  disabled?: boolean;
}

export interface TabsProps<V> extends Omit<ComponentProps<"div">, "onChange" | "children"> {
  /** Given to the `TabPanel` as well, it joins the two. */
  id?: string;
  label: string;
  tabs: readonly Tab<V>[];
  value: V;
  onChange: (value: V) => void;
  /** A button that stands at the end of the line. */
  after?: ReactNode;
}

/**
 * Both sides build their ids here and must go on doing so. With the id "station" and the value
 * "log", the tab is "station-tab-log" and the panel "station-panel".
 */
const tabId = (id: string, value: string | number) => `${id}-tab-${value}`;
const panelId = (id: string) => `${id}-panel`;

export function Tabs<V extends string | number>(props: TabsProps<V>) {
  const { id, label, tabs, value, onChange, after, className, ...rest } = props;
  // Keeps the ids of the buttons unique when the caller gives none. No panel can know it, so
  // `aria-controls` is set only with a given `id`, and only on the chosen tab.
  const ownId = useId();
  const list = useRef<HTMLDivElement>(null);
  const roving = useRoving({
    values: tabs.map((tab) => tab.value),
    disabled: tabs.map((tab) => Boolean(tab.disabled)),
    current: value,
    onMove: onChange,
  });
  // A narrow line scrolls; the chosen tab stays in sight, however it was chosen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen tab is read from the page
  useEffect(() => {
    // Runs after the page is updated, so the mark is already on the new tab. With no chosen tab
    // nothing happens, and the last `?.` covers surroundings without scrollIntoView, such as
    // jsdom.
    list.current?.querySelector("[aria-selected=true]")?.scrollIntoView?.({ block: "nearest", inline: "nearest" });
  }, [value]);
  return (
    <div ref={list} className={mergeClassNames("tabs", className)} role="tablist" aria-label={label} {...rest}>
      {tabs.map((tab) => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          id={tabId(id ?? ownId, tab.value)}
          className="tab"
          aria-selected={tab.value === value}
          aria-controls={id && tab.value === value ? panelId(id) : undefined}
          disabled={tab.disabled}
          onClick={() => onChange(tab.value)}
          {...roving(tab.value)}
        >
          {tab.icon && <Icon icon={tab.icon} size="sm" />}
          {tab.label}
          {tab.count !== undefined && <Count value={tab.count} />}
        </button>
      ))}
      {after}
    </div>
  );
}

export interface TabPanelProps extends Omit<ComponentProps<"div">, "id"> {
  /** That of the `Tabs`. */
  id: string;
  /**
   * The value chosen in the Tabs; the panel takes its name from that tab's button.
   */
  value: string | number;
}

export function TabPanel({ id, value, ...rest }: TabPanelProps) {
  return <div role="tabpanel" id={panelId(id)} aria-labelledby={tabId(id, value)} {...rest} />;
}
