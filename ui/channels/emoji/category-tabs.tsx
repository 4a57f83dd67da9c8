/*
 * Shows a button for each section of the picker and scrolls the shared body to the one that is
 * chosen. Sections are found by their data-section attribute, which the grid sets from the same
 * ids.
 */
import { IconButton } from "@core";
import { Clock, Coffee, Heart, ListChecks, type LucideIcon, Smile } from "lucide-react";
import { type RefObject, useState } from "react";
import type { PickerSection } from "./picker-sections";

const TAB_ICONS: Record<string, LucideIcon> = {
  recent: Clock,
  work: ListChecks,
  people: Smile,
  symbols: Heart,
  objects: Coffee,
};

export interface CategoryTabsProps {
  sections: readonly PickerSection[];
  /** What scrolls to the chosen section. */
  body: RefObject<HTMLDivElement | null>;
  onOpen: () => void;
}

export function CategoryTabs({ sections, body, onOpen }: CategoryTabsProps) {
  // Follows clicks only; scrolling by hand does not change the marked tab.
  const [current, setCurrent] = useState(sections[0]?.id);
  const open = (id: string) => {
    setCurrent(id);
    onOpen();
    // onOpen may change the query and so rebuild the grid; a frame later the section can be looked
    // up in its new form.
    requestAnimationFrame(() => {
      const scroller = body.current;
      const section = scroller?.querySelector<HTMLElement>(`[data-section="${id}"]`);
      // Both offsets must count from the same ancestor: a section at 500 in a scroller at 60
      // scrolls to 440.
      if (scroller && section) scroller.scrollTop = section.offsetTop - scroller.offsetTop;
    });
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: these are no fields of a form
    <div role="group" aria-label="Emoji categories" className="emoji-tabs">
      {sections.map(({ id, label }) => (
        <IconButton
          key={id}
          icon={TAB_ICONS[id] ?? Smile}
          label={label}
          aria-current={id === current || undefined}
          onClick={() => open(id)}
        />
      ))}
    </div>
  );
}
