/*
 * Shows the run named by the traceId in the address, under a head with the way back, a link to
 * copy and a button to save it for later. The page reads nothing of the run itself:
 * RunRecordLoader does that. RunHost puts the same page into a skinned host of its own.
 */
import {
  Button,
  getUiMode,
  IconButton,
  isValidRunId,
  placeLink,
  SaveForLaterButton,
  SkinnedHost,
  takeLostFocus,
} from "@core";
import { ArrowLeft, Link } from "lucide-react";
import { useEffect, useState } from "react";
import { useNavigate, useParams } from "react-router";
import { viewContextForRun } from "../../agents";
import { RunRecordLoader } from "./run-record-loader";

/** One run, for whoever may see it: in a window of its own or inside the console. */
export function RunDetailPage() {
  const { traceId = "" } = useParams();
  const navigate = useNavigate();
  // Decides only about the link and the save button; the loader gets any id that isn't empty and
  // shows what comes of it.
  const isValid = isValidRunId(traceId);

  useEffect(() => {
    if (traceId) viewContextForRun(traceId);
  }, [traceId]);

  // A window opened straight at this address has a history of one entry and nothing to go back to,
  // so it goes to the chat.
  const goBack = () => (window.history.length > 1 ? navigate(-1) : navigate("/chat"));
  return (
    <main className="screen run-page">
      <header className="screen-head">
        <IconButton icon={ArrowLeft} label="Back" tooltipPlacement="bottom-start" onClick={() => void goBack()} />
        <h1 ref={takeLostFocus} className="head-title grow" tabIndex={-1}>
          Run
        </h1>
        {isValid && <CopyLink key={traceId} link={placeLink({ kind: "run", id: traceId })} />}
        {isValid && getUiMode() === "new" && (
          <SaveForLaterButton kind="run" saveRef={{ traceId }} className="btn quiet small" />
        )}
      </header>
      <div className="scroll">
        {traceId ? <RunRecordLoader runId={traceId} /> : <p className="run-note">No run selected.</p>}
      </div>
    </main>
  );
}

function CopyLink({ link }: { link: string }) {
  // The outcome stays until the next click. The page keys this component by run, so another run
  // starts with "Copy link" again.
  const [label, setLabel] = useState("Copy link");
  const copy = async () => {
    // The browser can refuse the clipboard, and outside a secure context there is none at all;
    // both end in the catch.
    try {
      await navigator.clipboard.writeText(link);
      setLabel("Link copied");
    } catch {
      setLabel("Could not copy");
    }
  };
  return (
    <Button kind="quiet" small icon={Link} onClick={() => void copy()}>
      <span role="status">{label}</span>
    </Button>
  );
}

/** The page outside the console. */
export const RunHost = () => (
  <SkinnedHost name="run-host">
    <RunDetailPage />
  </SkinnedHost>
);
