import { Button, FieldNote, TextArea } from "@core";
import { ChevronDown, ChevronRight } from "lucide-react";
import { useState } from "react";
import { validateAppManifest } from "../registry/validate-app-manifest";
import { submitAppManifest } from "./app-submissions";

const MAX_LENGTH = 512 * 1024;
const EXAMPLE = `{ "id": "acme.notes", "name": "Notes", "version": "1.0.0", "qorEngine": ">=1.0.0", "agentCapabilities": { "agents": [] }, "mcpServers": [] }`;

interface Result {
  isDone: boolean;
  text: string;
}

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
  const [isOpen, setOpen] = useState(seed !== "");
  const [text, setText] = useState(seed);
  const [isBusy, setBusy] = useState(false);
  const [result, setResult] = useState<Result | null>(null);
  const submit = async () => {
    setResult(null);
    setBusy(true);
    try {
      setResult({ isDone: true, text: await submitAppManifest(readText(text)) });
      setText("");
      onSubmitted();
    } catch (error) {
      setResult({ isDone: false, text: error instanceof Error ? error.message : "It was not submitted." });
    } finally {
      setBusy(false);
    }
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
            onChange={(event) => setText(event.target.value)}
          />
          {result && (
            <FieldNote error={!result.isDone} role="status">
              {result.text}
            </FieldNote>
          )}
          <div className="acts">
            <Button busy={isBusy} disabled={!text.trim()} onClick={() => void submit()}>
              Submit for review
            </Button>
          </div>
        </>
      )}
    </section>
  );
}
