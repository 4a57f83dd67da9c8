/*
 * Draws a foldable group of sidebar rows, one for each agent handed in, with the pinned ones
 * first. The parent owns the agents and decides what a click opens; the component itself keeps
 * only whether the group is open. Pins come from the "app" store and go by agent slug; they set
 * the order, the row's class and the state of the pin button alike. Icons are looked up anew at
 * each render, with a plug where none is found.
 */
import { type AgentConfig, mergeClassNames, sortPinnedFirst, useAppRailItems, usePins } from "@core";
import { Plug } from "lucide-react";
import { useState } from "react";
import { findAppRailItemForAgent } from "../../../apps";
import { PinButton } from "../rows/row-buttons";
import { SidebarRow } from "../rows/sidebar-row";
import { SidebarSectionHeader } from "../rows/sidebar-section-header";
import type { AgentsSectionProps } from "./agents-section";

/** The agents that came with apps. */
export function AppsSection({ agents, activeSlug, isConversationOpen, onSelectAgent }: AgentsSectionProps) {
  const pins = usePins("app");
  const [isOpen, setOpen] = useState(true);
  // They bring the icons, and may come later than the agents.
  useAppRailItems();
  // Stands after the hooks, since React needs the same hooks in the same order at each render.
  if (agents.length === 0) return null;
  const slugOf = ({ slug }: AgentConfig) => slug;
  return (
    <div className="side-group">
      <SidebarSectionHeader
        label="Apps"
        count={agents.length}
        open={isOpen}
        onToggle={() => setOpen(!isOpen)}
        dataKey="apps"
      />
      {isOpen &&
        sortPinnedFirst(agents, slugOf, new Set(pins.ids)).map((agent) => (
          <SidebarRow
            key={agent.id}
            icon={findAppRailItemForAgent(agent.slug)?.Icon ?? Plug}
            label={<span title={agent.name}>{agent.name}</span>}
            aria-label={agent.name}
            active={agent.slug === activeSlug && !isConversationOpen}
            className={mergeClassNames(pins.has(agent.slug) && "pinned", agent.slug === activeSlug && "open")}
            actions={() => (
              <PinButton name={agent.name} pinned={pins.has(agent.slug)} onToggle={() => pins.toggle(agent.slug)} />
            )}
            onClick={() => onSelectAgent(agent)}
          />
        ))}
    </div>
  );
}
