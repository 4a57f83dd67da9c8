/*
 * Shows a folder of a mailbox as a list with the selected letter beside it or in its place, and
 * marks incoming letters as read. The letters come from the shared query `MAILS`; `read` changes
 * that shared list at once and takes the change back if the host's call fails. A click reads a
 * letter immediately, while one that is selected by the arrow keys or by itself is read after it
 * has stayed in view for a second.
 */
import {
  changeShared,
  DetailPane,
  EmptyState,
  focusSoon,
  Icon,
  isComposingKeyEvent,
  ListStates,
  ListWithDetail,
  mergeClassNames,
  messageDateTimeLabel,
  moveSelectionByKey,
  runWhenVisibleAfter,
  useDetailSelection,
  useLatest,
  useLoaded,
  useLooksAgain,
  usePaneLayout,
} from "@core";
import { Mail as Letter, MailOpen } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef } from "react";
import { MAILS, type Mail, type MailFolder, markRead } from "./mail-rest";
import { MailText } from "./mail-text";

const READ_AFTER_MS = 1000;

/**
 * Gives each row an id in the document, by which the arrow keys and the way back find the button
 * to focus.
 */
const rowId = (id: string) => `mail-${id}`;
const otherOf = ({ from, to }: Mail, folder: MailFolder["folder"]) => (folder === "in" ? from : to);

/** A folder of one mailbox, and the letter that is open. */
export function MailFolderView({ address, folder }: MailFolder) {
  const place = { address, folder };
  const loaded = useLoaded(place, MAILS);
  const mails = loaded.value ?? [];
  const ids = mails.map(({ id }) => id);
  const page = useRef<HTMLDivElement>(null);
  const detail = useRef<HTMLElement>(null);
  const layout = usePaneLayout(page);
  const selection = useDetailSelection(ids, layout, detail);
  // Undefined when nothing is selected or the selected letter is not in the list; the pane then
  // shows its empty text.
  const selected = mails.find(({ id }) => id === selection.selectedId);
  // Only one row can be reached with Tab, the selected one or else the first; the arrow keys lead
  // to the others.
  const tabStop = selected?.id ?? ids[0];

  const read = (mail: Mail | undefined) => {
    // Keeps a letter from being reported twice: a click marks it in the shared list, so the timer
    // that ends a second later finds it read and stops here. In the folder of sent letters nothing
    // is reported.
    if (!mail || mail.isRead || folder !== "in") return;
    const show = (isRead: boolean) =>
      changeShared(MAILS, place, (all) => all.map((one) => (one.id === mail.id ? { ...one, isRead } : one)));
    // Shown as read before the host answers. If the call fails, only this letter is set back;
    // `show` maps the shared list anew, so the others stay as they are by then.
    show(true);
    markRead(address, mail).catch(() => show(false));
  };
  const open = (mail: Mail) => {
    selection.open(mail.id);
    read(mail);
  };
  // One that stands there by itself, or by the arrow keys, is read by whoever stays with it.
  const shownId = selection.showsDetail ? selected?.id : undefined;
  // Holds the newest `read` and letter, so that the effect can depend on `shownId` alone. With the
  // letters among its dependencies, each reload would start the second from the beginning.
  const readShown = useLatest(() => read(selected));
  useEffect(() => {
    // The returned cleanup ends the wait when another letter is shown: whoever passes m1 and m2
    // within a second and stays at m3 has read only m3.
    if (shownId) return runWhenVisibleAfter(() => readShown.current(), READ_AFTER_MS, document);
  }, [shownId]);
  const onRowKey = (event: KeyboardEvent, id: string) => {
    // While an input method composes text, the keys belong to it and must not move the selection.
    if (isComposingKeyEvent(event.nativeEvent)) return;
    const target = moveSelectionByKey(ids, id, event.key);
    if (!target) return;
    // Reached only when the key leads to another row; other keys keep their usual effect in the
    // browser.
    event.preventDefault();
    // Selects without calling `read`, so passing over a letter does not mark it; the timed effect
    // above does that for one that stays.
    selection.select(target);
    focusSoon(() => document.getElementById(rowId(target)));
  };
  useLooksAgain(() => void loaded.reload({ quiet: true }));

  return (
    <ListWithDetail
      ref={page}
      layout={layout}
      listLabel={`Mailbox ${address}`}
      list={
        selection.showsList && (
          <div className="list-rows scroll">
            <ListStates
              loaded={loaded}
              isEmpty={mails.length === 0}
              empty={
                <EmptyState title={folder === "in" ? "No letters yet" : "Nothing sent yet"}>
                  {folder === "in" ? `What is sent to ${address} arrives here.` : "Letters that you send stay here."}
                </EmptyState>
              }
            >
              <ul aria-label="Letters">
                {mails.map((mail) => (
                  <li key={mail.id}>
                    <button
                      type="button"
                      id={rowId(mail.id)}
                      className={mergeClassNames("item act", !mail.isRead && "unread")}
                      aria-current={mail.id === selected?.id || undefined}
                      tabIndex={mail.id === tabStop ? 0 : -1}
                      onClick={() => open(mail)}
                      onKeyDown={(event) => onRowKey(event, mail.id)}
                    >
                      <span className="mark">
                        <Icon icon={mail.isRead ? MailOpen : Letter} />
                      </span>
                      <span className="item-body">
                        <span className="item-line">
                          <span className="item-title cut">{mail.subject}</span>
                          {mail.receivedAt !== null && (
                            <span className="item-end">{messageDateTimeLabel(mail.receivedAt)}</span>
                          )}
                        </span>
                        <span className="meta cut">{otherOf(mail, folder)}</span>
                      </span>
                    </button>
                  </li>
                ))}
              </ul>
            </ListStates>
          </div>
        )
      }
    >
      {selection.showsDetail && (
        <DetailPane
          ref={detail}
          label="Letter"
          title={selected?.subject}
          backLabel={layout === "replace" ? "Back to the letters" : undefined}
          onBack={() => {
            selection.close();
            // Where the letter took the list's place, the rows exist again only after `close` has
            // been rendered, so the row is looked up inside the callback. `tabStop` still names
            // the letter that was open, and focus returns to its row.
            focusSoon(() => document.getElementById(rowId(tabStop ?? "")));
          }}
          emptyTitle="No letter is open"
          empty="Pick one from the list to read it here."
        >
          {selected && (
            <div className="words">
              <dl className="pairs">
                <dt>From</dt>
                <dd>{selected.from}</dd>
                <dt>To</dt>
                <dd>{selected.to}</dd>
                {selected.receivedAt !== null && (
                  <>
                    <dt>Sent</dt>
                    <dd>{messageDateTimeLabel(selected.receivedAt)}</dd>
                  </>
                )}
              </dl>
              <MailText text={selected.text} />
            </div>
          )}
        </DetailPane>
      )}
    </ListWithDetail>
  );
}
