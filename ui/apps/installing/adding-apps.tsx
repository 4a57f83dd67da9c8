import {
  AGENT_RECORDS,
  askConfirm,
  Button,
  EmptyState,
  invalidate,
  StateLabel,
  Table,
  type Tone,
  useLoaded,
} from "@core";
import { BadgeCheck, CircleAlert } from "lucide-react";
import { useState } from "react";
import { stopHestomar } from "../hestomar/hestomar-connection";
import { openApp } from "../open-app";
import { orRaise } from "../or-raise";
import { KNOWN_APPS, type KnownApp, refreshEnabledApps } from "../registry/refresh-enabled-apps";
import { readReviewAppId } from "../suggestions/app-suggestion";
import { useSentState } from "../use-sent-state";
import { AppConsentDialog } from "./app-consent-dialog";
import { disableApp } from "./install-app";
import "./adding-apps.css";

const TONES: { [Status in KnownApp["status"]]: Tone | undefined } = {
  enabled: "ok",
  "update required": "attention",
  disabled: "attention",
  revoked: "danger",
  uninstalled: undefined,
};

function reload(): void {
  void refreshEnabledApps();
  invalidate(KNOWN_APPS);
  // Apps bring agents.
  invalidate(AGENT_RECORDS);
}

const askDisable = ({ app }: KnownApp) =>
  askConfirm({
    title: `Disable ${app.name}?`,
    message: "Its agents end for everybody, and so does its screen. What was said with them stays.",
    confirmLabel: "Disable",
    variant: "destructive",
    async act() {
      await orRaise(disableApp(app.id));
      // Nobody is left to use what this computer publishes.
      if (app.connection.kind === "local-tunnel") await orRaise(stopHestomar());
    },
  });

/** All apps, and the one that somebody was sent here to review. */
export function AddingApps() {
  const loaded = useLoaded("all", KNOWN_APPS);
  const sentFor = useSentState(readReviewAppId);
  const [chosen, setChosen] = useState(sentFor);
  const reviewed = loaded.value?.find(({ app }) => app.id === chosen);
  return (
    <>
      <Table
        label="Apps"
        columns={[
          {
            title: "App",
            kind: "name",
            cell: ({ app }) => (
              <>
                <span className="cut strong">{app.name}</span>
                <span className="cut sub">{app.description}</span>
              </>
            ),
          },
          {
            title: "Publisher",
            yields: true,
            cell: ({ app: { publisher } }) => (
              <StateLabel
                icon={publisher.verified ? BadgeCheck : CircleAlert}
                title={publisher.verified ? "Verified publisher" : "Unverified publisher"}
              >
                {publisher.id}
              </StateLabel>
            ),
          },
          { title: "Version", yields: true, cell: ({ app }) => `v${app.version}` },
          { title: "Status", cell: ({ status }) => <StateLabel tone={TONES[status]}>{status}</StateLabel> },
          {
            title: "Actions",
            kind: "number",
            cell: (known) => <AppActions known={known} onReview={() => setChosen(known.app.id)} />,
          },
        ]}
        rows={loaded.value ?? []}
        keyOf={({ app }) => app.id}
        loaded={loaded}
        empty={<EmptyState>No apps available</EmptyState>}
      />
      {reviewed && reviewed.status !== "enabled" && reviewed.status !== "revoked" && (
        <AppConsentDialog
          app={reviewed.app}
          isUpdate={reviewed.status === "update required"}
          onDone={() => {
            // The list may say so before the dialog has left.
            setChosen(null);
            reload();
          }}
          onClose={() => setChosen(null)}
        />
      )}
    </>
  );
}

function AppActions({ known, onReview }: { known: KnownApp; onReview: () => void }) {
  const { app, status } = known;
  if (status === "revoked") return null;
  if (status === "disabled" || status === "uninstalled") {
    return (
      <Button small aria-label={`Enable ${app.name}`} onClick={onReview}>
        Enable
      </Button>
    );
  }
  const disable = async () => {
    if (await askDisable(known)) reload();
  };
  return (
    <>
      {status === "update required" && (
        <Button small aria-label={`Update ${app.name}`} onClick={onReview}>
          Update
        </Button>
      )}
      {status === "enabled" && app.rail.length > 0 && (
        <Button small kind="quiet" aria-label={`Open ${app.name}`} onClick={() => openApp(app.id)}>
          Open
        </Button>
      )}
      <Button small kind="quiet" aria-label={`Disable ${app.name}`} onClick={() => void disable()}>
        Disable
      </Button>
    </>
  );
}
