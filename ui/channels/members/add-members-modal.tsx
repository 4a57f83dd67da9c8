/*
 * Shows the dialog in which members are added to a channel, with tabs for agents, users and, where
 * allowed, a wizard for external agents. What is typed goes from the modal to the picker, which
 * turns it into a query after a pause and draws a row for each person the directory hook returns.
 * A row's button posts the membership through `useWrites` and hands `onAdded` along. The wizard
 * goes its own way and reports through `onExternalCreated`.
 */
import {
  AgentRing,
  Avatar,
  Button,
  Dialog,
  DialogError,
  DialogLine,
  EmptyState,
  latePart,
  Row,
  requestJson,
  SearchField,
  safePath,
  TabPanel,
  Tabs,
  useWrites,
} from "@core";
import { Bot, Globe, User, UserPlus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { MayLeave } from "../tools/external-agents/invite-external-agent-wizard";
import { inOurWords } from "./in-our-words";
import type { DirectoryPerson } from "./people-directory";
import { usePeopleDirectory } from "./use-people-directory";
import "./members.css";

/**
 * The dynamic import keeps the wizard out of this module's static imports. Above, only a type is
 * taken from there, which is gone at run time; importing a value the same way would undo the
 * split.
 */
const InviteExternalAgentWizard = latePart(() =>
  import("../tools/external-agents/invite-external-agent-wizard").then((module) => module.InviteExternalAgentWizard),
);

const SEARCH_PAUSE_MS = 250;

export interface AddMembersModalProps {
  channelSlug: string;
  existingMemberIds: readonly string[];
  onClose: () => void;
  onAdded: () => void;
  canInviteExternal?: boolean;
  /** The dialog stays, and shows what the new agent needs. */
  onExternalCreated?: () => void;
}

const TABS = [
  { value: "agent", label: "Agents", icon: Bot },
  { value: "user", label: "Users", icon: User },
] as const;
const EXTERNAL_TAB = { value: "external", label: "External agent", icon: Globe } as const;
type Choice = (typeof TABS)[number]["value"] | "external";

async function addMember(slug: string, { id, type }: DirectoryPerson): Promise<void> {
  // An agent joins with the listen mode "mention". For a user the spread of `false` adds nothing,
  // so the body has no such key.
  const json = { memberId: id, memberType: type, ...(type === "agent" && { listenMode: "mention" }) };
  try {
    await requestJson(safePath`/api/channels/${slug}/members`, { method: "POST", json });
  } catch (failure) {
    // The callback chooses the sentence by status: 403 names the missing right, everything else
    // gets the general one.
    throw inOurWords(failure, (status) =>
      status === 403 ? "Only channel admins can add members." : "Could not add this member. Try again.",
    );
  }
}

/** Looks for people and agents who are to join a channel. */
export function AddMembersModal(props: AddMembersModalProps) {
  const { channelSlug, onClose, canInviteExternal = false, onExternalCreated = () => undefined } = props;
  const [choice, setChoice] = useState<Choice>("agent");
  // Kept here and not in the picker, whose key is the chosen tab: it is mounted anew at each
  // switch between agents and users, and a text of its own would be lost.
  const [text, setText] = useState("");
  const wizard = useRef<MayLeave>(null);
  // The ref is filled only while the wizard is mounted. On the other tabs it is null, and `??
  // true` lets the dialog close or the tab change. A switch of tabs asks with `true` before
  // `setChoice`, so a refusal leaves the wizard mounted with what was entered.
  const mayLeave: MayLeave = (isMeant) => wizard.current?.(isMeant) ?? true;
  return (
    <Dialog icon={UserPlus} title="Add Members" onClose={onClose} mayClose={mayLeave} className="picker-dialog">
      <Tabs
        id="add-members"
        label="Who to add"
        tabs={canInviteExternal ? [...TABS, EXTERNAL_TAB] : TABS}
        value={choice}
        onChange={(next) => mayLeave(true) && setChoice(next)}
      />
      <TabPanel id="add-members" value={choice} className="picker-body">
        {choice === "external" ? (
          <InviteExternalAgentWizard ref={wizard} channelSlug={channelSlug} onCreated={onExternalCreated} />
        ) : (
          <DirectoryPicker key={choice} type={choice} text={text} onText={setText} {...props} />
        )}
      </TabPanel>
    </Dialog>
  );
}

interface DirectoryPickerProps extends AddMembersModalProps, Pick<DirectoryPerson, "type"> {
  text: string;
  onText: (text: string) => void;
}

function DirectoryPicker(props: DirectoryPickerProps) {
  const { type, text, onText, channelSlug, existingMemberIds, onAdded } = props;
  // Starts with what was already typed, so after a switch of tabs the first search uses it without
  // waiting for the pause.
  const [query, setQuery] = useState(text);
  useEffect(() => {
    // Each change of the text clears the timer before it: "a" at 0 ms and "an" at 100 ms lead to
    // one new query, "an", at 350 ms.
    const timer = setTimeout(() => setQuery(text), SEARCH_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  // Takes `query` and not `text`, so a new search begins after the pause and not at each key.
  const { people, loading, error, loadMore } = usePeopleDirectory(type, query, existingMemberIds);
  // Running writes are looked up by person id, so only the button that was pressed turns busy. The
  // error is one for the whole list and stands below it.
  const writes = useWrites();

  return (
    <>
      <DialogLine>
        <SearchField label="Search" placeholder="Search..." value={text} onChange={onText} data-autofocus />
      </DialogLine>
      <div className="scroll picker-list">
        {people.map((person) => (
          <Row
            key={person.id}
            mark={
              <span className="mark">
                {type === "agent" ? (
                  <AgentRing size="sm" id={person.id} name={person.name} />
                ) : (
                  <Avatar size="sm" id={person.id} name={person.name} />
                )}
              </span>
            }
            label={
              <>
                <span className={type === "agent" ? "bot" : undefined}>{person.name}</span>
                {type === "agent" && <span className="meta"> @{person.slug || person.name}</span>}
              </>
            }
            trailing={
              <Button
                small
                aria-label={`Add ${person.name}`}
                busy={writes.running(person.id)}
                busyLabel="..."
                onClick={() => void writes.write(person.id, () => addMember(channelSlug, person), onAdded)}
              >
                Add
              </Button>
            }
          />
        ))}
        {people.length === 0 && !loading && !error && (
          <EmptyState>{type === "agent" ? "No agents available to add" : "No users available to add"}</EmptyState>
        )}
        <DialogError>{error}</DialogError>
        {loading && (
          <p className="dialog-words meta" role="status">
            Loading...
          </p>
        )}
        {loadMore && (
          <button type="button" className="more-row" onClick={loadMore}>
            Load more
          </button>
        )}
      </div>
      <DialogError>{writes.error}</DialogError>
    </>
  );
}
