import { type AgentConfig, AgentRing, Icon, mergeClassNames, ORCHESTRATOR_SLUG } from "@core";
import { Compass } from "lucide-react";

export interface OssenMarkProps {
  working?: boolean;
  /** Stands still until a person answers. */
  waits?: boolean;
  size?: "md" | "sm";
}

/** Ossen's ring: a compass where other agents have their initials. */
export const OssenMark = ({ working = false, waits = false, size = "md" }: OssenMarkProps) => (
  <span
    className={mergeClassNames(
      "avatar agent ossen",
      size === "sm" && "sm",
      waits ? "waits" : working && "working open",
    )}
    aria-hidden="true"
  >
    <Icon icon={Compass} size={size} />
  </span>
);

export interface AgentFaceProps extends OssenMarkProps {
  agent: Pick<AgentConfig, "id" | "slug" | "name">;
}

/** The ring of any agent. */
export const AgentFace = ({ agent: { id, slug, name }, working, waits, size }: AgentFaceProps) =>
  slug === ORCHESTRATOR_SLUG ? (
    <OssenMark working={working} waits={waits} size={size} />
  ) : (
    <AgentRing id={id} name={name} size={size} state={waits ? "waits" : working ? "working" : "idle"} />
  );
