/*
 * Draws the view of a failed turn as a notice with icon, title, message and the actions it allows.
 * The tone picks the role, so an error is announced as an alert and the rest as a status. The
 * start link needs an agentId besides the view's startHost.
 */
import { Icon, safePath } from "@core";
import { CircleAlert, Clock, Info } from "lucide-react";
import type { ReactNode } from "react";
import type { DedicatedHostView } from "./dedicated-host-failure";

export interface DedicatedHostNoticeProps {
  view: DedicatedHostView;
  agentId: string;
  /**
   * The caller supplies the control, but it appears only when the view allows a retry.
   */
  retry?: ReactNode;
}

const iconOf = ({ kind, tone }: DedicatedHostView) => {
  // Has to come before the tone, since a waiting view has the info tone and would get the Info
  // icon.
  if (kind === "waiting") return Clock;
  return tone === "error" ? CircleAlert : Info;
};

/** Why an agent on its owner's machine has not answered, and what the user can do. */
export function DedicatedHostNotice({ view, agentId, retry }: DedicatedHostNoticeProps) {
  const { code, kind, tone, title, message, startHost } = view;
  return (
    <div
      className="turn-failure"
      role={tone === "error" ? "alert" : "status"}
      data-testid="dedicated-host-notice"
      data-kind={kind}
      data-code={code}
    >
      <Icon icon={iconOf(view)} className={tone === "error" ? "tone-danger" : "faint"} />
      <div>
        <b className="strong">{title}</b>
        <p>{message}</p>
        {kind === "too_long" && <p>Your message is back in the composer so you can shorten it.</p>}
      </div>
      {startHost && agentId && (
        <a
          className="btn small"
          data-testid="host-start"
          title="Open this teammate's Bot Cockpit to start its host"
          href={safePath`#/console/agents/${agentId}/cockpit`}
        >
          Start host
        </a>
      )}
      {view.retry && retry}
    </div>
  );
}
