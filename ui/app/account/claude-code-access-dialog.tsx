/*
 * Loads the user's keys and lets the user add and revoke them from one panel. Creating and
 * revoking share one useWrites, so a failure of either shows in the same note under the form. A
 * new secret is held in the state of PersonalKeys alone and is handed to NewKey, while the list
 * knows just its prefix. It is therefore gone once it is dismissed or the dialog closes.
 */
import {
  askConfirm,
  Bones,
  Button,
  Checkbox,
  CopyLine,
  claudeMcpAddCommand,
  Dialog,
  Field,
  FieldNote,
  Icon,
  IconButton,
  ListStates,
  LOCAL_DATE,
  timeText,
  useLoaded,
  useWrites,
} from "@core";
import { KeyRound, SquareTerminal, Trash2 } from "lucide-react";
import { type FormEvent, useState } from "react";
import {
  createPersonalApiKey,
  fetchPersonalApiKeys,
  type PersonalApiKey,
  revokePersonalApiKey,
} from "./personal-api-keys";
import "./account.css";

/**
 * Stands in both the placeholder and the complaint about a missing name.
 */
const NAME_EXAMPLE = 'e.g. "work laptop"';

export interface ClaudeCodeAccessDialogProps {
  onClose: () => void;
}

/** Makes and revokes the keys with which Claude Code reads the user's messages. */
export function ClaudeCodeAccessDialog({ onClose }: ClaudeCodeAccessDialogProps) {
  return (
    <Dialog icon={SquareTerminal} title="Claude Code access" className="claude-access" onClose={onClose}>
      <div className="claude-access-body scroll">
        <PersonalKeys />
      </div>
    </Dialog>
  );
}

function PersonalKeys() {
  const keys = useLoaded("keys", fetchPersonalApiKeys);
  const { error, running, write } = useWrites();
  const [name, setName] = useState("");
  const [canWrite, setCanWrite] = useState(false);
  // The secret of the latest key made here, or null when there is none to show. Another creation
  // replaces it.
  const [created, setCreated] = useState<{ name: string; secret: string } | null>(null);

  const create = (event: FormEvent) => {
    event.preventDefault();
    // Taken once at submit, so the name that is shown with the secret is the one that was sent,
    // even if the field has changed meanwhile. A name of spaces alone becomes empty and is
    // refused.
    const wanted = name.trim();
    const send = async () => {
      // Thrown inside the write and not checked before it, so that this complaint reaches the user
      // by the same error as a refusal by the engine. No request is made.
      if (!wanted) throw new Error(`Give the key a name (${NAME_EXAMPLE}).`);
      return createPersonalApiKey(wanted, canWrite);
    };
    // Runs after a success only, so a failed attempt keeps the name and the ticked box for another
    // try. The box is cleared so that the next key does not get write access unasked. The answer
    // holds nothing but the secret, so the list is loaded again to get the new row.
    void write("create", send, (secret) => {
      setCreated({ name: wanted, secret });
      setName("");
      setCanWrite(false);
      void keys.reload();
    });
  };
  // Asks first, then deletes. The key's id names the write, so running(key.id) marks that row
  // alone as busy while others stay usable.
  const revoke = async ({ id }: PersonalApiKey) => {
    const question = "Revoke this key? Claude Code sessions using it will lose access.";
    if (!(await askConfirm({ title: question, confirmLabel: "Revoke key", variant: "destructive" }))) return;
    // The row is taken out only when the engine has agreed, so after a failure the key stays in
    // the list and can be revoked again. Keys that the engine itself lists as revoked remain
    // visible, without a button.
    void write(
      id,
      () => revokePersonalApiKey(id),
      () => keys.change((before) => before.filter((key) => key.id !== id)),
    );
  };

  return (
    <>
      <p>
        Mint a personal key so Claude Code can search and read your Tamberlyn messages (channels you can see — nothing
        more). Paste the command it shows into your terminal.
      </p>
      {created && <NewKey {...created} onDismiss={() => setCreated(null)} />}
      <form className="key-form" onSubmit={create}>
        <Field
          data-autofocus=""
          value={name}
          aria-label="Key name"
          placeholder={`Key name (${NAME_EXAMPLE})`}
          onChange={(event) => setName(event.target.value)}
        />
        <Button kind="primary" type="submit" busy={running("create")}>
          Create key
        </Button>
        <Checkbox checked={canWrite} onChange={setCanWrite}>
          Allow posting messages (write scope) — read-only is enough for search
        </Checkbox>
        {error && <FieldNote error>{error}</FieldNote>}
      </form>
      <h3>Your keys</h3>
      <ListStates
        loaded={keys}
        isEmpty={keys.value?.length === 0}
        empty={<p className="faint">No keys yet.</p>}
        bones={<Bones count={2} />}
      >
        <ul>
          {keys.value?.map((key) => (
            <KeyRow key={key.id} apiKey={key} busy={running(key.id)} onRevoke={() => void revoke(key)} />
          ))}
        </ul>
      </ListStates>
    </>
  );
}

interface NewKeyProps {
  name: string;
  secret: string;
  onDismiss: () => void;
}

/**
 * Offers the secret twice, bare and within the command that connects Claude Code. Dismissing
 * clears it from the parent's state, and the engine does not tell it again, so the button's text
 * reminds the user to have copied it.
 */
const NewKey = ({ name, secret, onDismiss }: NewKeyProps) => (
  <section className="ask new-key" aria-label="New key">
    <h3 className="ask-title">
      <Icon icon={KeyRound} />
      Key "{name}" created — shown only once
    </h3>
    <CopyLine text={secret} label="Copy key" />
    <p>Connect Claude Code:</p>
    <CopyLine text={claudeMcpAddCommand(secret)} label="Copy command" />
    <div className="ask-acts">
      <Button onClick={onDismiss}>Dismiss (key is copied)</Button>
    </div>
  </section>
);

interface KeyRowProps {
  apiKey: PersonalApiKey;
  busy: boolean;
  onRevoke: () => void;
}

function KeyRow({ apiKey, busy, onRevoke }: KeyRowProps) {
  const { name, active, prefix, canWrite, lastUsedAt } = apiKey;
  // When there is no time to show, the "used" fact is left out.
  const used = timeText(LOCAL_DATE, lastUsedAt);
  return (
    <li className="key-row">
      <div className="grow">
        <span className="strong">{name}</span>
        {!active && <span className="faint"> (revoked)</span>}
        <div className="facts">
          <span className="mono">{prefix}…</span>
          <span>{canWrite ? "read + write" : "read-only"}</span>
          {used && <span>used {used}</span>}
        </div>
      </div>
      {active && <IconButton icon={Trash2} label="Revoke key" busy={busy} onClick={onRevoke} />}
    </li>
  );
}
