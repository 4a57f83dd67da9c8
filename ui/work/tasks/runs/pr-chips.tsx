/*
 * Draws pull requests as buttons that open them, with the repository, number and state on each. A
 * click goes through openPrLink, which parses the address again before opening it.
 */
import { Icon } from "@core";
import { GitPullRequest } from "lucide-react";
import { taskPriorityLabel as capitalised, type PrLink } from "../../../crewline";
import { openPrLink, prLinkLabel } from "./pr-links";

/**
 * States without an entry fall back to faint in the chip.
 */
const TONES: Partial<Record<PrLink["state"], string>> = { open: "tone-accent", merged: "tone-ok" };

export const PrChip = ({ pr, disabled }: { pr: PrLink; disabled?: boolean }) => (
  <button
    type="button"
    className="task-pr"
    title={`Open ${prLinkLabel(pr)} on GitHub`}
    disabled={disabled}
    onClick={() => openPrLink(pr.url)}
  >
    <Icon icon={GitPullRequest} size="sm" />
    <span className="mono cut">{prLinkLabel(pr)}</span>
    <span className={TONES[pr.state] ?? "faint"}>{capitalised(pr.state)}</span>
  </button>
);

/**
 * Addresses are the keys, so the list must hold each only once.
 */
export const PrChips = ({ prs }: { prs: readonly PrLink[] }) =>
  prs.length > 0 && (
    <div className="task-prs">
      {prs.map((pr) => (
        <PrChip key={pr.url} pr={pr} />
      ))}
    </div>
  );
