/*
 * Draws a card for an update from the state that the desktop bridge reports. The hook asks for the
 * present state once and then follows the pushed ones; the card turns the status into a progress
 * bar, a button or nothing. A click just starts the download or the install, and what the card
 * shows changes with the next state from the bridge.
 */
import { Busy, Button, bridge, Tooltip } from "@core";
import type { UpdaterState } from "@shared/bridge";
import { Download, RotateCw } from "lucide-react";
import { useEffect, useState } from "react";
import "./update-card.css";

/**
 * Holds until the first state arrives, and for good where there is no bridge, so a plain browser
 * shows no card.
 */
const IDLE: UpdaterState = { status: "idle", version: null, progress: null, error: null };

function useUpdaterState(): UpdaterState {
  const [state, setState] = useState(IDLE);
  // A failed first question leaves the state as it was. What the subscription returns is handed to
  // React as the effect's cleanup.
  useEffect(() => {
    const qor = bridge();
    qor?.updaterState?.().then(setState, () => undefined);
    return qor?.onUpdaterState?.(setState);
  }, []);
  return state;
}

/** A new version on its way. It offers the steps that are the user's. */
export function UpdateCard() {
  const { status, version, progress } = useUpdaterState();
  if (status === "downloading") {
    // Without progress the bar starts at 0. The label takes the percentage and the bar a fraction:
    // 40 gives "40%" and 0.4.
    const percent = progress?.percent ?? 0;
    return (
      <div className="update-card progress" role="status">
        <Busy />
        <span className="strong">Downloading update…</span>
        <span className="meta">{percent}%</span>
        <span className="bar" style={{ "--done": percent / 100 }} />
      </div>
    );
  }
  // Idle, checking and error all end here, so a failed update takes the card away.
  if (status !== "available" && status !== "downloaded") return null;

  const isReady = status === "downloaded";
  const act = () => {
    const qor = bridge();
    const started = isReady ? qor?.updaterInstall?.() : qor?.updaterDownload?.();
    // Handles the rejection so that it does not surface as an unhandled one; the card keeps its
    // present state.
    started?.catch(() => undefined);
  };
  return (
    <Tooltip label={isReady ? "Restart to update" : "Download update"} placement="bottom-end">
      <Button className="update-card" icon={isReady ? RotateCw : Download} onClick={act}>
        <span>{isReady ? "Restart to update" : "A new update is available"}</span>
        <span className="meta">{version ? `v${version}` : "Tamberlyn"}</span>
      </Button>
    </Tooltip>
  );
}
