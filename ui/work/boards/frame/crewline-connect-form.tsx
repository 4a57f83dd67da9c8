/*
 * Asks for the service's base URL and token, stores them and tries them out before the page goes
 * on. Submitting hands connect to write, together with onConnected as the step to follow. connect
 * reports failure by throwing, and the form shows the error that useWrites gives back. Cancel
 * calls onConnected directly, without saving or probing, and is offered where a configuration
 * already exists.
 */
import { Button, Field, FieldNote, Icon, Labelled, takeLostFocus, useWrites } from "@core";
import { Plug } from "lucide-react";
import { type FormEvent, useState } from "react";
import {
  getCrewlineSettings,
  isCrewlineConfigured,
  isCrewlineProxyEnabled,
  probeCrewline,
  saveCrewlineSettings,
} from "../../../crewline";

const UNREACHED =
  "Couldn't reach the Crewline API with those settings (check the base URL, the /api suffix, the token, and CORS).";

/** Stands in the place of a page of the task boards until the service answers. */
export function CrewlineConnectForm({ onConnected }: { onConnected: () => void }) {
  const [baseUrl, setBaseUrl] = useState(() => getCrewlineSettings().baseUrl);
  // The token field starts empty whether or not one is stored, unlike the base URL, which is
  // filled in from the settings.
  const [token, setToken] = useState("");
  const { error, running, write } = useWrites(UNREACHED);

  const connect = async () => {
    // Through the engine no address is needed; saving alone makes it ask anew.
    if (!baseUrl.trim() && !isCrewlineProxyEnabled()) throw new Error("Enter the Crewline API base URL.");
    await saveCrewlineSettings({ baseUrl, token });
    // probeCrewline is given no settings, so the new ones have to be saved before it runs. Its
    // answer of false has to become an error, or write would take the attempt for a success.
    if (!(await probeCrewline())) throw new Error(UNREACHED);
  };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void write("connect", connect, onConnected);
  };

  return (
    <form className="board-connect" noValidate onSubmit={submit}>
      <h1 className="on-edge">
        <Icon icon={Plug} className="gut" />
        Connect the Crewline board
      </h1>
      <p className="meta">Point QOR at your AI Crewline backend.</p>
      <Labelled label="API base URL (include /api)">
        <Field
          ref={takeLostFocus}
          type="url"
          placeholder="https://crewline.example.com/api"
          value={baseUrl}
          onChange={(event) => setBaseUrl(event.target.value)}
        />
      </Labelled>
      <Labelled label="Token (Crewline PAT or JWT)">
        <Field
          type="password"
          autoComplete="off"
          placeholder="cwl_pat_…"
          value={token}
          onChange={(event) => setToken(event.target.value)}
        />
      </Labelled>
      {error && <FieldNote error>{error}</FieldNote>}
      <div className="acts">
        <Button kind="primary" type="submit" busy={running("connect")} busyLabel="Testing…">
          Connect
        </Button>
        {isCrewlineConfigured() && (
          <Button disabled={running("connect")} onClick={onConnected}>
            Cancel
          </Button>
        )}
      </div>
    </form>
  );
}
