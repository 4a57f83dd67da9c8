/*
 * Lets the user search the people of the workspace and opens a direct message with the one chosen.
 * The people are loaded once and filtered here, by name or address, as the user types. A click or
 * Enter leads to the same open step, which asks the engine for the conversation and, on success,
 * closes the dialog and hands the conversation to the caller. A failure stays in the dialog as a
 * note under the search field, so another try is possible.
 */
import {
  Avatar,
  Dialog,
  EmptyState,
  FieldNote,
  keepComposedEnter,
  ListStates,
  listOf,
  recordOf,
  requestJson,
  SearchField,
  textOf,
  useLayerClose,
  useLoaded,
  useWrites,
  wasAnswered,
} from "@core";
import { PencilLine } from "lucide-react";
import { type FormEvent, useDeferredValue, useState } from "react";
import { type DirectMessage, isChannel } from "../../../channels";
import { useLatestIfShown } from "../rows/use-latest-if-shown";

interface ListedPerson {
  id: string;
  name: string;
  email: string;
  image?: string;
}

const parsePeople = (answer: unknown): ListedPerson[] =>
  listOf(recordOf(answer)["users"]).flatMap((entry) => {
    const person = recordOf(entry);
    const id = textOf(person["id"]);
    const email = textOf(person["email"]) ?? "";
    // An entry without an id is dropped, since the id is the row's key and what the conversation
    // is started with. Without a name the address stands in for it.
    return id ? [{ id, email, name: textOf(person["name"]) ?? email, image: textOf(person["avatar_url"]) }] : [];
  });

const fetchPeople = () => requestJson("/api/users", { failure: "Couldn’t load people", parse: parsePeople });

/** The engine's own words where it has some. */
async function startConversation(userId: string): Promise<DirectMessage> {
  const answer = await requestJson("/api/dms", { method: "POST", json: { userId } }).catch((failure) => {
    const refused = wasAnswered(failure);
    // An answer without an error text gets a general message. One with a text, and a failure that
    // was no answer at all, pass on unchanged.
    if (refused && !textOf(recordOf(failure.body)["error"])) throw new Error("Couldn’t start conversation");
    throw failure;
  });
  const { dm } = recordOf(answer);
  // A successful answer can still lack a usable conversation; throwing makes it a failed write, so
  // the dialog stays open.
  if (!isChannel(dm)) throw new Error("Couldn’t start conversation");
  return dm;
}

export interface NewDirectMessageDialogProps {
  onClose: () => void;
  onSelected: (dm: DirectMessage) => void;
}

/** Picks a person to write to. */
export const NewDirectMessageDialog = (props: NewDirectMessageDialogProps) => (
  <Dialog icon={PencilLine} title="New message" className="new-message" onClose={props.onClose}>
    <PersonPicker {...props} />
  </Dialog>
);

function PersonPicker(props: NewDirectMessageDialogProps) {
  // Can be empty by the time the engine answers, and then nothing is closed or selected.
  const latest = useLatestIfShown(props);
  const layer = useLayerClose();
  const [search, setSearch] = useState("");
  // May lag behind the typed text while React is busy. The rows, the highlight and Enter all go by
  // this value, so Enter opens the row that is highlighted.
  const wanted = useDeferredValue(search.toLowerCase());
  const people = useLoaded("people", fetchPeople);
  const { error, running, write } = useWrites();
  const found = (people.value ?? []).filter(({ name, email }) =>
    [name, email].some((text) => text.toLowerCase().includes(wanted)),
  );
  const empty = search.trim() ? "Try a different name or email." : "There’s no one else in your workspace yet.";
  const open = (id: string) =>
    void write(
      id,
      () => startConversation(id),
      (dm) => {
        // The conversation's message box takes the focus, not the button that opened this.
        if (latest.current) layer.close(false);
        latest.current?.onSelected(dm);
      },
    );
  /** Enter takes the first of those that were looked for. */
  const openFirst = (event: FormEvent) => {
    // Without this the browser would submit the form and load the page anew.
    event.preventDefault();
    const [first] = found;
    // A blank search picks nobody, or Enter in the untouched field would write to whoever is
    // listed first. Without an id, running asks about any write, so a second conversation cannot
    // start meanwhile.
    if (first && wanted.trim() && !running()) open(first.id);
  };
  return (
    <>
      <form className="new-message-find" onSubmit={openFirst} onKeyDown={keepComposedEnter}>
        <SearchField
          label="Search people"
          placeholder="Search people…"
          value={search}
          data-autofocus=""
          onChange={setSearch}
        />
        {error && <FieldNote error>{error}</FieldNote>}
      </form>
      <div className="new-message-list scroll">
        <ListStates
          loaded={people}
          isEmpty={found.length === 0}
          empty={<EmptyState title="No people found">{empty}</EmptyState>}
        >
          {found.map(({ id, name, email, image }, place) => (
            <button
              key={id}
              type="button"
              className="item"
              data-hi={place === 0 && wanted.trim() ? "" : undefined}
              disabled={running()}
              onClick={() => open(id)}
            >
              <Avatar id={id} name={name} image={image} />
              <span className="item-body">
                <span className="cut strong">{name}</span>
                <span className="cut meta">{email}</span>
              </span>
              {running(id) && <span className="item-end">…</span>}
            </button>
          ))}
        </ListStates>
      </div>
    </>
  );
}
