/*
 * Shows the channel's repository and, for those who may edit, swaps the card for a form that
 * changes or removes it. Both work on the state and save function of useChannelWorkspace. The form
 * keeps its own drafts, and closes only when a save has succeeded or the user cancels; the card
 * then shows what the shared state holds.
 */
import { Button, Field, FieldNote, Icon, IconButton, Labelled, takeLostFocus } from "@core";
import { GitBranch, Pencil } from "lucide-react";
import { type FormEvent, useState } from "react";
import { type ChannelWorkspace, repoShortLabel, useChannelWorkspace } from "./channel-workspace";

/** The channel's repository, which its admins name for everybody. */
export function ChannelRepoCard({ slug, canEdit }: { slug: string; canEdit: boolean }) {
  const { state, save } = useChannelWorkspace(slug);
  // Null until the form is first opened, then true or false. The difference between null and false
  // tells a closed form from one never opened, so the card does not reach for focus when it first
  // appears.
  const [isEditing, setEditing] = useState<boolean | null>(null);
  // While loading, after an error, and where the engine has no such endpoint, the card takes no
  // room at all.
  if (state.kind !== "ready") return null;
  const { workspace } = state;
  const editButton = {
    onClick: () => setEditing(true),
    // The form has been there, and had the keyboard.
    ref: isEditing === false ? takeLostFocus : undefined,
  };
  // The form is mounted at each opening, so its fields start from the present repository and not
  // from abandoned drafts.
  if (isEditing) return <RepoForm workspace={workspace} save={save} onClose={() => setEditing(false)} />;
  return (
    <section className="code-repo" aria-label="Repository">
      <div className="sec">
        <h3 className="sec-label grow">Repository</h3>
        {canEdit &&
          (workspace ? (
            <IconButton className="stay" icon={Pencil} label="Change the channel repository" {...editButton} />
          ) : (
            <Button small aria-label="Set the channel repository" {...editButton}>
              Set
            </Button>
          ))}
      </div>
      {workspace ? (
        <p className="row code-repo-name" title={workspace.repoUrl}>
          <Icon icon={GitBranch} />
          <span className="cut">
            {repoShortLabel(workspace.repoUrl)}
            {workspace.defaultRef && ` · ${workspace.defaultRef}`}
          </span>
        </p>
      ) : (
        <p className="code-list-note">
          {canEdit
            ? "Name the repo this channel works on so every member sees it."
            : "No repository set for this channel."}
        </p>
      )}
    </section>
  );
}

interface RepoFormProps {
  workspace: ChannelWorkspace | null;
  /**
   * Resolves to the text of a failure, or to null once it is saved. Passing null removes the
   * repository.
   */
  save: (next: ChannelWorkspace | null) => Promise<string | null>;
  onClose: () => void;
}

function RepoForm({ workspace, save, onClose }: RepoFormProps) {
  // Only the starting value: a repository that changes elsewhere does not overwrite what is being
  // typed.
  const [url, setUrl] = useState(workspace?.repoUrl ?? "");
  const [branch, setBranch] = useState(workspace?.defaultRef ?? "");
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const repoUrl = url.trim();

  // Save and Remove share this path. A failure leaves the form open with its drafts, so the user
  // can correct them and send again.
  const send = async (next: ChannelWorkspace | null) => {
    // The form can also be submitted from the keyboard, so a save in progress is checked here too.
    if (saving) return;
    setSaving(true);
    setError(null);
    const failure = await save(next);
    setSaving(false);
    if (failure) setError(failure);
    else onClose();
  };
  // Keeps the browser from loading the page anew. A URL of spaces alone sends nothing, and a
  // branch of spaces alone is sent as null.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (repoUrl) void send({ repoUrl, defaultRef: branch.trim() || null });
  };
  return (
    <form className="code-repo code-repo-form" aria-label="Repository" onSubmit={submit}>
      <Labelled label="Repository URL">
        <Field
          autoFocus
          value={url}
          maxLength={300}
          placeholder="https://github.com/owner/repository"
          onChange={({ currentTarget }) => setUrl(currentTarget.value)}
        />
      </Labelled>
      <Labelled label="Branch (optional)">
        <Field
          value={branch}
          maxLength={100}
          placeholder="main"
          onChange={({ currentTarget }) => setBranch(currentTarget.value)}
        />
      </Labelled>
      {error && <FieldNote error>{error}</FieldNote>}
      <div className="acts">
        <Button type="submit" small busy={saving} disabled={!repoUrl}>
          Save
        </Button>
        <Button kind="quiet" small disabled={saving} onClick={onClose}>
          Cancel
        </Button>
        {workspace && (
          <Button kind="danger" small disabled={saving} onClick={() => void send(null)}>
            Remove
          </Button>
        )}
      </div>
    </form>
  );
}
