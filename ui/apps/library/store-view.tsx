/*
 * Lists the known apps of the workspace with the one action that fits each status: opening the
 * app, or going to the review that comes before adding it. Nothing is installed from here; the
 * review button only navigates to the path and state that `appSuggestionAction` gives.
 */
import { Button, canActAsAdmin, EmptyState, ListStates, Row, ShownPart, useLoaded } from "@core";
import { useNavigate } from "react-router";
import { openApp } from "../open-app";
import { appIcon } from "../registry/app-icons";
import { KNOWN_APPS, type KnownApp } from "../registry/refresh-enabled-apps";
import { appSuggestionAction } from "../suggestions/app-suggestion";

/** The apps that a workspace can have. */
export function StoreView() {
  const loaded = useLoaded("all", KNOWN_APPS);
  // Filtered before the check for emptiness, so a workspace with nothing but revoked apps shows
  // the empty text too.
  const apps = (loaded.value ?? []).filter(({ status }) => status !== "revoked");
  return (
    <ListStates loaded={loaded} isEmpty={apps.length === 0} empty={<EmptyState>No apps available</EmptyState>}>
      <ul aria-label="Store">
        <ShownPart of={apps} inList>
          {(known) => (
            <li key={known.app.id}>
              <Row
                icon={appIcon(known.app.rail[0]?.icon)}
                label={
                  <>
                    <span className="strong">{known.app.name}</span>{" "}
                    <span className="meta">{known.app.description}</span>
                  </>
                }
                trailing={<StoreAction {...known} />}
              />
            </li>
          )}
        </ShownPart>
      </ul>
    </ListStates>
  );
}

function StoreAction({ app, status }: KnownApp) {
  const navigate = useNavigate();
  // An app that needs an update can still be opened; the other statuses that reach this point lead
  // to the review.
  if (status === "enabled" || status === "update required") {
    return (
      <Button small kind="quiet" aria-label={`Open ${app.name}`} onClick={() => openApp(app.id)}>
        Open
      </Button>
    );
  }
  // Where this gives `none`, the button stays visible but disabled, and its title tells who can
  // add apps.
  const action = appSuggestionAction(app.id, false, canActAsAdmin());
  return (
    <Button
      small
      aria-label={`Review ${app.name}`}
      disabled={action.kind === "none"}
      title={action.kind === "none" ? "Only a workspace admin can add apps" : undefined}
      onClick={() => action.kind === "review" && void navigate(action.path, { state: action.state })}
    >
      Review & add
    </Button>
  );
}
