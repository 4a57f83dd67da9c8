/*
 * Takes an app manifest pasted into a foldable text area, checks it in the browser and submits it
 * for review. The text on show is the seed from another page while there is one, otherwise the
 * draft that useKeptText holds. Submitting runs readText inside the write, so a manifest that
 * fails the checks does not reach submitAppManifest, and its error takes the same path as a failed
 * submission.
 */
import { Button, FieldNote, TextArea, useKeptText, useWrites } from "@core";
import { ChevronDown, ChevronRight } from "lucide-react";
import { useState } from "react";
import { validateAppManifest } from "../registry/validate-app-manifest";
import { submitAppManifest } from "./app-submissions";

const MAX_LENGTH = 512 * 1024;
const EXAMPLE = `{ "id": "acme.notes", "name": "Notes", "version": "1.0.0", "qorEngine": ">=1.0.0", "agentCapabilities": { "agents": [] }, "mcpServers": [] }`;

/**
 * The checks go from cheap to costly: length before parsing, parsing before validation. The first
 * to fail throws words meant for the user, and validation joins its errors into one line with
 * semicolons.
 */
function readText(text: string): unknown {
  if (text.length > MAX_LENGTH) throw new Error("Manifest too large (max 512KB).");
  let manifest: unknown;
  try {
    manifest = JSON.parse(text);
  } catch {
    throw new Error("Not valid JSON.");
  }
  const check = validateAppManifest(manifest);
  if (!check.ok) throw new Error(check.errors.join("; "));
  return manifest;
}

/** Sends a manifest that somebody has at hand to the review. */
export function SubmitAppForm({ seed, onSubmitted }: { seed: string; onSubmitted: () => void }) {
  const [written, write, endWritten] = useKeptText("app-manifest");
  /** What another page has sent along takes the place of what was written once it is changed. */
  const [given, setGiven] = useState(seed);
  const text = given || written;
  // Only the first render decides this, so the form starts open when a seed or a draft is there;
  // after that the button alone folds it.
  const [isOpen, setOpen] = useState(text !== "");
  const [submitted, setSubmitted] = useState<string | null>(null);
  const { error, running, write: send } = useWrites();
  const submit = () => {
    setSubmitted(null);
    void send(
      "submit",
      async () => submitAppManifest(readText(text)),
      (outcome) => {
        setSubmitted(outcome);
        // A submitted seed is dropped and the older draft shows again; the draft is ended only
        // when it was itself what was sent.
        if (given) setGiven("");
        else endWritten();
        onSubmitted();
      },
    );
  };
  return (
    <section className="submit-app">
      <Button
        kind="quiet"
        icon={isOpen ? ChevronDown : ChevronRight}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        Submit an app <span className="meta">paste an qor-app.json manifest for review</span>
      </Button>
      {isOpen && (
        <>
          <TextArea
            mono
            rows={8}
            maxLength={MAX_LENGTH}
            aria-label="Manifest"
            placeholder={EXAMPLE}
            value={text}
            onChange={(event) => {
              setGiven("");
              write(event.target.value);
            }}
          />
          {(error ?? submitted) && (
            <FieldNote error={error !== null} role="status">
              {error ?? submitted}
            </FieldNote>
          )}
          <div className="acts">
            <Button busy={running("submit")} disabled={!text.trim()} onClick={submit}>
              Submit for review
            </Button>
          </div>
        </>
      )}
    </section>
  );
}
