import { Button, DialogLine, EmptyState, Field, FormDialog, IconButton, StateLabel, type Tone } from "@core";
import { Fingerprint, Play, Plus, Square, Trash2 } from "lucide-react";
import { useState } from "react";
import { askHestomar, type BrowserProfile, PROFILES } from "./hestomar-rest";
import { type HestomarAct, RestPage } from "./rest-page";

const TONES: { [status: string]: Tone } = { running: "working", error: "danger", locked: "attention" };
const pathOf = ({ id }: BrowserProfile, action = "") => `/api/v1/profiles/${encodeURIComponent(id)}${action}`;

const launch = (profile: BrowserProfile): HestomarAct => ({
  title: `Launch ${profile.name}?`,
  message: "Its browser opens on this computer.",
  confirmLabel: "Launch",
  path: pathOf(profile, "/launch"),
});
const stop = (profile: BrowserProfile): HestomarAct => ({
  title: `Stop ${profile.name}?`,
  message: "Whatever runs in its browser ends.",
  confirmLabel: "Stop",
  path: pathOf(profile, "/stop"),
});
const remove = (profile: BrowserProfile): HestomarAct => ({
  title: `Delete ${profile.name}?`,
  message: "Its cookies and sign-ins are gone then.",
  confirmLabel: "Delete",
  method: "DELETE",
  path: pathOf(profile),
});
const STOP_ALL: HestomarAct = {
  title: "Stop all browsers?",
  message: "Whatever runs in the browsers ends.",
  confirmLabel: "Stop all",
  path: "/api/v1/browsers/stop-all",
};

export function ProfilesPage() {
  const [isNew, setNew] = useState(false);
  return (
    <RestPage
      query={PROFILES}
      label="Profiles"
      empty={<EmptyState title="No profiles yet">A profile is a browser with cookies of its own.</EmptyState>}
      tools={({ value = [], reload }, act) => (
        <>
          <Button small icon={Plus} onClick={() => setNew(true)}>
            New profile
          </Button>
          {value.some(({ status }) => status === "running") && (
            <Button small kind="quiet" onClick={() => act(STOP_ALL)}>
              Stop all
            </Button>
          )}
          {isNew && <NewProfile onClose={() => setNew(false)} onDone={() => void reload()} />}
        </>
      )}
      columns={(act) => [
        { title: "Profile", kind: "name", cell: ({ name }) => <span className="cut strong">{name}</span> },
        { title: "Status", cell: ({ status }) => <StateLabel tone={TONES[status]}>{status}</StateLabel> },
        {
          title: "Actions",
          kind: "number",
          cell: (profile) => (
            <>
              {profile.status === "running" ? (
                <IconButton icon={Square} label={`Stop ${profile.name}`} onClick={() => act(stop(profile))} />
              ) : (
                <IconButton icon={Play} label={`Launch ${profile.name}`} onClick={() => act(launch(profile))} />
              )}
              <IconButton icon={Trash2} label={`Delete ${profile.name}`} onClick={() => act(remove(profile))} />
            </>
          ),
        },
      ]}
    />
  );
}

function NewProfile({ onClose, onDone }: { onClose: () => void; onDone: () => void }) {
  const [name, setName] = useState("");
  return (
    <FormDialog
      icon={Fingerprint}
      title="New profile"
      submitLabel="Create"
      isReady={name.trim() !== ""}
      send={() => askHestomar({ method: "POST", path: "/api/v1/profiles", body: { name: name.trim() } })}
      onDone={onDone}
      onClose={onClose}
    >
      <DialogLine icon={Fingerprint}>
        <Field
          data-autofocus=""
          aria-label="Name"
          placeholder="Name"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </DialogLine>
    </FormDialog>
  );
}
