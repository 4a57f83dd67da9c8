/*
 * Draws a recommended app as a card with its reason, facts and buttons, and carries out what the
 * buttons offer. appSuggestionAction decides for an app whether its button opens it, leads to its
 * review or does nothing, and run turns that decision into navigation. The main button and the
 * alternatives share both, so the same rule on who may add apps holds for them all.
 */
import { Button, canActAsAdmin, countText, Icon, openPlace } from "@core";
import { BadgeCheck } from "lucide-react";
import { useNavigate } from "react-router";
import { appIcon } from "../registry/app-icons";
import { useActiveApps } from "../registry/app-registry";
import { type AppSuggestion, type AppSuggestionAction, appSuggestionAction } from "./app-suggestion";
import "./suggestions.css";

export interface AppSuggestionCardProps {
  suggestion: AppSuggestion;
  agentName: string;
  /** Whether this user may add apps to the workspace. */
  canAdd?: boolean;
}

const ADMINS_ONLY = "Only a workspace admin can add apps";

/** An app that an agent recommends, with why. */
export function AppSuggestionCard({ suggestion, agentName, canAdd = canActAsAdmin() }: AppSuggestionCardProps) {
  const { appId, name, description, publisher, toolCount, installed, reason, alternatives } = suggestion;
  const navigate = useNavigate();
  const icon = useActiveApps().find(({ id }) => id === appId)?.rail[0]?.icon;
  const action = appSuggestionAction(appId, installed, canAdd);
  // The id is passed beside the action since an open action carries only a path, while the app
  // place needs the id.
  const run = (chosen: AppSuggestionAction, id: string) => {
    if (chosen.kind === "review") void navigate(chosen.path, { state: chosen.state });
    // The address of an app lies in the console, which is closed to everybody else.
    else if (chosen.kind === "open" && canActAsAdmin()) openPlace({ kind: "page", path: chosen.path });
    else if (chosen.kind === "open") openPlace({ kind: "app", appId: id });
  };
  // An installed app can be opened without the right to add, so with a valid id this is true only
  // for an app still to be added, shown to a user who may not add it.
  const isClosed = action.kind === "none";
  return (
    <section className="ask app-suggestion" aria-label={`Suggested app: ${name}`} data-app-suggestion={appId}>
      <div className="ask-title">
        <Icon icon={appIcon(icon)} />
        <span className="cut">{name}</span>
        <span className="state" title="Verified publisher">
          <Icon icon={BadgeCheck} size="sm" />
          {publisher.id}
        </span>
      </div>
      {description && <div className="ask-text">{description}</div>}
      <div className="facts">
        {toolCount !== null && `${countText(toolCount, "tool")} · `}Suggested by {agentName.trim() || "Agent"}
      </div>
      <div className="ask-text">Why: {reason}</div>
      <div className="ask-acts">
        <Button
          kind="primary"
          disabled={isClosed}
          title={isClosed ? ADMINS_ONLY : undefined}
          onClick={() => run(action, appId)}
        >
          {installed ? "Open app" : "Review & add"}
        </Button>
        {alternatives.length > 0 && <span className="meta">Or:</span>}
        {alternatives.map((other) => {
          // Alternatives are passed as not installed, so the result is a review or nothing, never
          // an open action.
          const review = appSuggestionAction(other.appId, false, canAdd);
          return (
            <Button
              key={other.appId}
              kind="quiet"
              small
              disabled={review.kind === "none"}
              title={review.kind === "none" ? ADMINS_ONLY : `Review ${other.name}`}
              onClick={() => run(review, other.appId)}
            >
              {other.name}
            </Button>
          );
        })}
      </div>
      {isClosed && !installed && <div className="facts">Ask a workspace admin to add it from Console › Apps.</div>}
    </section>
  );
}
