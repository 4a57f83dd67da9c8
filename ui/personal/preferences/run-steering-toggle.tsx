/*
 * Loads the user's run steering setting once on mount and draws a switch for it, or nothing as
 * long as there is no setting to show. A press shows the new state at once, sends it, and then
 * takes over what saveRunSteering settles on. Null in the prefs state stands for loading, failed
 * and hidden alike, so a failed first load leaves no message.
 */
import { FieldNote } from "@core";
import { useEffect, useState } from "react";
import { PreferenceRow, PreferenceSwitch } from "./preference-controls";
import { fetchRunSteering, type RunSteeringPrefs, saveRunSteering } from "./run-steering";

function connectedText({ channels }: RunSteeringPrefs): string {
  const connected = [channels.slack && "Slack", channels.telegram && "Telegram"].filter(Boolean);
  return connected.length ? `Connected: ${connected.join(", ")}` : "No Slack or Telegram connected yet";
}

/** Shows only where the engine offers it. */
export function RunSteeringToggle() {
  const [prefs, setPrefs] = useState<RunSteeringPrefs | null>(null);
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    const leave = new AbortController();
    void fetchRunSteering({ signal: leave.signal }).then((result) => {
      // An answer that comes after unmounting is dropped here. Failures arrive as results and not
      // as rejections, so the promise needs no catch.
      if (!leave.signal.aborted && result.kind === "ok") setPrefs(result.prefs);
    });
    return () => leave.abort();
  }, []);

  if (!prefs) return null;
  const save = async (enabled: boolean) => {
    setSaving(true);
    setError(null);
    setPrefs({ ...prefs, enabled });
    // This prefs is still the one of the render in which the switch was pressed, not the one just
    // shown, so a failed save goes back to it.
    const saved = await saveRunSteering(prefs, enabled);
    setSaving(false);
    setError(saved.error);
    setPrefs(saved.hidden ? null : saved.prefs);
  };
  return (
    <PreferenceRow
      data-testid="run-steering-toggle"
      label="Steer runs from Slack and Telegram"
      hint={
        <>
          Reply to a run card in Slack or Telegram to send guidance to the running agent. Approvals still happen in QOR.
          <br />
          {connectedText(prefs)}
          {error && <FieldNote error>Could not save. {error}</FieldNote>}
        </>
      }
    >
      <PreferenceSwitch
        label="Toggle run steering"
        checked={prefs.enabled}
        // Really disabled, it would lose the keyboard's focus with every press.
        aria-disabled={saving}
        onChange={(enabled) => !saving && save(enabled)}
      />
    </PreferenceRow>
  );
}
