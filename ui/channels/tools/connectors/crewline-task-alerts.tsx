/*
 * Shows the task boards linked to a channel and lets a user add or remove a link. useBoardAlerts
 * holds the state and sends the changes; the components here draw what it gives and call back into
 * it. Below the links stands either a button that opens the form or the form itself. A save that
 * would take a board from another channel first brings up a question within the form.
 */
import { Banner, Bones, Button, Chip, Icon, IconButton, ListStates, Select } from "@core";
import { Plus, SquareKanban, X } from "lucide-react";
import type { FormEvent } from "react";
import { ALL_BOARDS_ID, alertKindsText, boardAlertLabel, CREWLINE_ALERT_KINDS } from "./board-alerts";
import { type BoardAlerts, useBoardAlerts } from "./use-board-alerts";

/** Which task boards tell this channel what happens on them. */
export function CrewlineTaskAlerts({ channelSlug }: { channelSlug: string }) {
  const alerts = useBoardAlerts(channelSlug);
  const { loaded, boards, own, error, busy } = alerts;
  // Stands after the hook, because React needs the same hooks to run in each render.
  if (!alerts.isConfigured) return null;
  return (
    // It takes the focus of what goes: the next control would often be one that removes something.
    <section aria-label="Crewline Task Alerts" tabIndex={-1}>
      <div className="rule">
        <h2>Crewline Task Alerts</h2>
      </div>
      <p className="joins-text meta">
        Post an alert here when a task on a Crewline board is created or changes status (anchor card + threaded
        updates). Pick a board — or “All boards” for a team-wide feed.
      </p>
      {error && <Banner tone="danger">{error}</Banner>}
      <ListStates loaded={loaded} isEmpty={false} empty={null} bones={<Bones count={2} label="Loading boards…" />}>
        {own.map(({ board_id, notify_on }) => (
          <div className="tie" key={board_id}>
            <Icon icon={SquareKanban} className="mark" />
            <span className="strong cut">{boardAlertLabel(board_id, boards)}</span>
            <span className="meta grow cut">{alertKindsText(notify_on)}</span>
            <IconButton icon={X} size="sm" label="Remove" disabled={busy} onClick={() => alerts.remove(board_id)} />
          </div>
        ))}
        {alerts.isOpen ? <LinkForm alerts={alerts} /> : <LinkButton alerts={alerts} />}
      </ListStates>
    </section>
  );
}

/**
 * Offers the global feed and the boards, less those this channel has: with boards A and B and a
 * link to A, the feed and B are left. A board linked to another channel stays on offer, since own
 * holds this channel's links only; whether it may move is decided on saving.
 */
function boardChoices({ boards, own }: BoardAlerts) {
  const free = (id: string) => own.every(({ board_id }) => board_id !== id);
  const all = [
    { value: ALL_BOARDS_ID, label: "🌐 All boards (global feed)" },
    ...boards.map(({ id, name }) => ({ value: id, label: name })),
  ];
  return all.filter(({ value }) => free(value));
}

function LinkButton({ alerts }: { alerts: BoardAlerts }) {
  // The global feed counts as a choice too, so the button is disabled only once the feed and each
  // loaded board are linked here.
  const isAllLinked = boardChoices(alerts).length === 0;
  return (
    <button type="button" className="tie" disabled={isAllLinked} onClick={alerts.open}>
      <Icon icon={Plus} className="mark" />
      {isAllLinked ? "All boards already mapped here" : "Map a board to this channel"}
    </button>
  );
}

/**
 * The question puts the focus on the answer that changes nothing, so pressing Enter once more
 * after a save does not move the alerts.
 */
function LinkForm({ alerts }: { alerts: BoardAlerts }) {
  const { boardId, kinds, question, busy, save } = alerts;
  const submit = (event: FormEvent) => {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault();
    // Called without an argument, so the move counts as unconfirmed; only the button within the
    // question passes true.
    if (boardId) save();
  };
  return (
    <form className="joins-form" onSubmit={submit}>
      <Select
        autoFocus
        aria-label="Board"
        placeholder="Select a board…"
        options={boardChoices(alerts)}
        value={boardId}
        onChange={alerts.choose}
      />
      <div className="acts joins-chips">
        {CREWLINE_ALERT_KINDS.map(({ key, label }) => (
          <Chip key={key} pressed={kinds[key]} onChange={(isOn) => alerts.setKinds({ ...kinds, [key]: isOn })}>
            {label}
          </Chip>
        ))}
      </div>
      {question && (
        <div className="ask" role="alertdialog" aria-label={question}>
          <p className="ask-text">{question}</p>
          <div className="ask-acts">
            <Button autoFocus onClick={alerts.declineMove}>
              Keep it there
            </Button>
            <Button disabled={busy} onClick={() => save(true)}>
              Move alerts here
            </Button>
          </div>
        </div>
      )}
      <div className="acts">
        <Button onClick={alerts.close}>Cancel</Button>
        <Button kind="primary" type="submit" busy={busy} disabled={!boardId}>
          Save
        </Button>
      </div>
    </form>
  );
}
