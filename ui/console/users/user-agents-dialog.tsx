/*
 * Lets an administrator tick the agents that one user may use. Two loads meet here: the agents,
 * which the caller passes in, and the user's own ids, fetched by user.id. Ticks stay in local
 * state until they are saved; then the stored and the chosen set go to saveAgentIdsOf together,
 * since the change shows only in comparing them.
 */
import {
  type AdminAgent,
  Avatar,
  areAllChosen,
  Button,
  CheckList,
  Clamp,
  FormDialog,
  ListStates,
  type Loaded,
  useLoaded,
  withAllToggled,
} from "@core";
import { useState } from "react";
import { type AdminUser, fetchAgentIdsOf, saveAgentIdsOf } from "./admin-users";

export interface UserAgentsDialogProps {
  user: AdminUser;
  agents: Loaded<AdminAgent[]>;
  onClose: () => void;
  onSaved: () => void;
}

/** Which agents a user may use. */
export function UserAgentsDialog({ user, agents, onClose, onSaved }: UserAgentsDialogProps) {
  const own = useLoaded(user.id, fetchAgentIdsOf);
  // Null means that nothing was touched, so the stored set shows through, even when it arrives
  // late. An empty set means that everything was deselected, which is why ?? and not a check of
  // the size chooses between them.
  const [changed, setChanged] = useState<ReadonlySet<string> | null>(null);
  const listed = agents.value ?? [];
  // The empty set fills in while the ids are loading or failed to load; isReady is false then.
  const stored = own.value ?? new Set<string>();
  const chosen = changed ?? stored;
  // A set that was saved without one of the two would take away what nobody saw.
  const isReady = agents.value !== undefined && own.value !== undefined;

  return (
    <FormDialog
      mark={<Avatar id={user.id} name={user.name} />}
      title="Phan quyen agent"
      className="user-agents"
      submitLabel="Save"
      isReady={isReady}
      acts={
        isReady && (
          <>
            <span className="grow">{`${chosen.size} / ${listed.length} agents`}</span>
            <Button kind="quiet" onClick={() => setChanged(withAllToggled(listed, chosen))}>
              {areAllChosen(listed, chosen) ? "Deselect all" : "Select all"}
            </Button>
          </>
        )
      }
      send={() => saveAgentIdsOf(user.id, { stored, chosen })}
      onDone={onSaved}
      onClose={onClose}
    >
      <p className="dialog-words">Select agents this user can access:</p>
      <ListStates loaded={agents.value ? own : agents} isEmpty={listed.length === 0} empty={null}>
        <CheckList label="Agents" items={listed} chosen={chosen} onChange={setChanged}>
          {({ name, description, slug, model }) => (
            <>
              <span className="grow">
                <span className="bot cut">{name}</span>
                <Clamp className="meta">{description || slug}</Clamp>
              </span>
              <span className="meta mono">{model}</span>
            </>
          )}
        </CheckList>
      </ListStates>
    </FormDialog>
  );
}
