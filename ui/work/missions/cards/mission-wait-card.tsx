/*
 * Shows one thing a mission waits for and sends the user's decision: approve or reject, an option,
 * or a written answer. Answers turns a press into a decision, decide sends it, and
 * waitOutcomeCardState turns the outcome into the next state, either open again or final. The
 * written answer is kept apart from that state, under the id of the wait. When a card becomes
 * final, the parent is told to keep it before it hears that the mission changed.
 */
import { Button, Icon, mergeClassNames, TextArea, useFocusBack, useKeptText } from "@core";
import { MessageCircleQuestionMark, ShieldAlert } from "lucide-react";
import { type FormEvent, useRef, useState } from "react";
import { cleanText, type MissionRead } from "../mission";
import { MAX_ANSWER, resolveMissionWait, type WaitDecision } from "../requests/resolve-mission-wait";
import { MissionNoteLine } from "./mission-note-line";
import {
  busyKeyOf,
  type MissionWaitCardState,
  type MissionWaitItem,
  OPEN_WAIT,
  waitCardId,
  waitOutcomeCardState,
} from "./mission-wait";
import "./cards.css";

export interface MissionWaitCardProps {
  missionId: string;
  wait: MissionWaitItem;
  surface: "chat" | "detail";
  /** The mission is to be shown anew, as it was answered where it was. */
  onChanged: (read: MissionRead | null) => void;
  /** It is to stay, also when the mission no longer names it: with its outcome, or the answer that is being written. */
  onKept: () => void;
  /**
   * Without it the card has no button to open the task.
   */
  onOpenTask?: (taskId: string) => void;
}

const KINDS = {
  approval: { label: "Approval requested", name: "Approval request", icon: ShieldAlert },
  input: { label: "Question", name: "Question", icon: MessageCircleQuestionMark },
};
/**
 * Outcomes after which the parent is not told of a change. After any other it gets the outcome's
 * read, which may be null.
 */
const LEAVES_MISSION_AS_IT_IS = ["error", "pick", "forbidden"];

/** One thing that a mission waits for, and its answer. */
export function MissionWaitCard(props: MissionWaitCardProps) {
  const { missionId, wait, surface, onChanged, onKept, onOpenTask } = props;
  const [state, setState] = useState<MissionWaitCardState>(OPEN_WAIT);
  const [answer, setAnswer] = useKeptText(`answer:${wait.waitId}`);
  // A ref and not state, because it changes at once. Two quick presses within one render would
  // both still see busy as null, and the decision would go out twice.
  const isSending = useRef(false);
  const card = useRef<HTMLElement>(null);
  const { label, name, icon } = KINDS[wait.category];
  const place = wait.taskKey ? ` in ${cleanText(wait.taskKey, 40)}` : "";
  const isOpen = state.phase === "open";
  useFocusBack(isOpen && state.busy !== null);

  const decide = async (decision: WaitDecision) => {
    if (!isOpen || isSending.current) return;
    isSending.current = true;
    // Keeps the rest of the state, so the same buttons stay in place while the pressed one shows
    // that it is busy.
    setState({ ...state, busy: busyKeyOf(decision) });
    const cardId = waitCardId(missionId, wait, surface);
    const { waitId, actionRef } = wait;
    const outcome = await resolveMissionWait({ missionId, waitId, actionRef, cardId, decision });
    isSending.current = false;
    const next = waitOutcomeCardState(outcome, decision);
    // Looked up before the new state removes the buttons. The body counts as well, since focus
    // falls back there when the control that held it is disabled or gone; focus that the user has
    // moved elsewhere is left alone.
    const hadFocus = card.current?.contains(document.activeElement) || document.activeElement === document.body;
    setState(next);
    // The text is cleared only when it was itself sent and accepted. If an option was chosen
    // instead, the draft stays, and the final card shows it after "Not sent:".
    if (outcome.kind === "done" && "answer" in decision) setAnswer("");
    if (next.phase === "final") {
      // The pressed button goes; the focus stays where the outcome stands.
      if (hadFocus) card.current?.focus();
      // Has to come before onChanged: the new read may no longer name this wait, and the card
      // would then go before anyone saw its outcome.
      onKept();
    }
    if (!LEAVES_MISSION_AS_IT_IS.includes(outcome.kind)) onChanged(outcome.read);
  };

  // The tabIndex of -1 lets decide put the focus here, without making the card a stop for the Tab
  // key.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as the other frames
    <section
      ref={card}
      tabIndex={-1}
      role="group"
      className={mergeClassNames("ask mission-wait", isOpen && "waits")}
      aria-label={name}
    >
      <div className="ask-title">
        <Icon icon={icon} className={isOpen ? "tone-attention" : "faint"} />
        <span className="grow">
          {label}
          <span className="meta">
            {place}
            {wait.meta && ` · ${wait.meta}`} · agent text
          </span>
        </span>
        {onOpenTask && (
          <Button
            kind="quiet"
            small
            flush="end"
            aria-label={`Open task${place}`}
            onClick={() => onOpenTask(wait.taskId)}
          >
            Open task
          </Button>
        )}
      </div>
      <div className="ask-text">{cleanText(wait.question, 2000, true) || "No question text."}</div>
      {isOpen && (
        <Answers
          wait={wait}
          state={state}
          answer={answer}
          onAnswer={(text) => {
            setAnswer(text);
            onKept();
          }}
          onDecide={(sent) => void decide(sent)}
        />
      )}
      {state.note && <MissionNoteLine note={state.note} />}
      {!isOpen && answer && <div className="ask-text">{`Not sent: ${answer}`}</div>}
    </section>
  );
}

interface AnswersProps {
  wait: MissionWaitItem;
  /**
   * Only the open state has the fields read here, so the parent renders the answers only while the
   * phase is "open".
   */
  state: Extract<MissionWaitCardState, { phase: "open" }>;
  answer: string;
  onAnswer: (text: string) => void;
  onDecide: (decision: WaitDecision) => void;
}

function Answers({ wait, state, answer, onAnswer, onDecide }: AnswersProps) {
  const { busy, pick, pickApprove } = state;
  // Builds a button for one decision. Its key serves both React and the match with busy, so
  // decisions shown side by side need different keys. While one is being sent, its button is busy
  // and the others are disabled.
  const button = (decision: WaitDecision, words: string, isNext = false) => {
    const key = busyKeyOf(decision);
    const isBusy = busy === key;
    return (
      <Button
        key={key}
        kind={isNext ? "primary" : "default"}
        busy={isBusy}
        disabled={busy !== null && !isBusy}
        onClick={() => onDecide(decision)}
      >
        {words}
      </Button>
    );
  };
  // Falls back to the id twice: when no option has that id, and when nothing is left of the label
  // after cleaning. A button is thus not left without words.
  const labelOf = (id: string) => cleanText(wait.options.find((option) => option.id === id)?.label ?? id, 80) || id;

  // A pick list takes the place of Approve and Reject. Each option is sent along with the approval
  // it belongs to, which counts as a yes unless pickApprove says otherwise.
  if (wait.category === "approval" && pick)
    return (
      // biome-ignore lint/a11y/useSemanticElements: a row of buttons
      <div className="ask-acts" role="group" aria-label="Pick an option">
        {pick.map((optionId) => button({ approve: pickApprove ?? true, optionId }, labelOf(optionId)))}
      </div>
    );
  if (wait.category === "approval")
    return (
      <div className="ask-acts">
        {button({ approve: true }, "Approve", true)}
        {button({ approve: false }, "Reject")}
      </div>
    );

  // Stops the browser from sending the form and loading the page anew. A blank answer is not sent;
  // any other goes out as typed, with its outer spaces.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (answer.trim()) onDecide({ answer });
  };
  // Options and free text stand side by side, and either one answers the question. The send button
  // is busy only for the key "answer", so busyKeyOf has to give that for a written answer; while
  // an option is being sent, both the field and this button are disabled.
  return (
    <>
      {wait.options.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: a row of buttons
        <div className="ask-acts" role="group" aria-label="Answer options">
          {wait.options.map(({ id }) => button({ optionId: id }, labelOf(id)))}
        </div>
      )}
      <form className="ask-answer" onSubmit={submit}>
        <TextArea
          rows={2}
          aria-label="Your answer"
          placeholder="Type your answer"
          maxLength={MAX_ANSWER}
          value={answer}
          disabled={busy !== null}
          onChange={(event) => onAnswer(event.target.value)}
        />
        <Button
          type="submit"
          busy={busy === "answer"}
          disabled={!answer.trim() || (busy !== null && busy !== "answer")}
        >
          Send answer
        </Button>
      </form>
    </>
  );
}
