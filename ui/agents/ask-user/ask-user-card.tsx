/*
 * Shows an agent's question with its controls while it is open, and its outcome afterwards. The
 * payload is read into an ask, whose fields decide which controls appear; each control hands its
 * answer to respond, which stores it here and passes it on to onRespond. What the user types lies
 * in kept text under one name that the card reads as well, so it can tell a typed answer from a
 * pressed one and hand over a draft when the question is resolved without it.
 */
import {
  agentCallName,
  Button,
  type FocusHeir,
  Icon,
  IconButton,
  mergeClassNames,
  ShownPart,
  useKeptFocus,
  useKeptText,
  writeOn,
} from "@core";
import { Bell, BellOff, MessageCircleQuestionMark } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { AnswerField, answerTo } from "./answer-field";
import { renderAskText } from "./ask-text";
import {
  type AskUserAnswer,
  type AskUserAnswers,
  type AskUserPayload,
  type AskUserQuestion,
  askAnswerLabel,
  askValueLabel,
  CHOICES_AT_ONCE,
  cleanAskAnswer,
} from "./ask-user";
import "./ask-user-card.css";
import { AskUserQuestionForm, readAnswers } from "./ask-user-question-form";
import { readAskPayload } from "./parse-ask-payload";
import { useDemotedAgent } from "./use-demoted-agent";

export interface AskUserCardProps {
  requestId: string;
  /** Of a question outside of channels. */
  conversationId?: string | null;
  agentSlug: string;
  payload: AskUserPayload;
  /** Answered elsewhere, or earlier. */
  resolved?: boolean;
  resolvedValue?: string;
  resolvedBy?: string;
  resolvedSkipped?: boolean;
  resolvedAnswers?: AskUserAnswers;
  /** Without it the question can only be read. */
  onRespond?: (requestId: string, answer: AskUserAnswer) => void;
  /** Hears what this user had written when the question was answered without it. */
  onOvertaken?: (written: string) => void;
}

/** Who was typing an answer when somebody else gave one types on there. */
const messageBox: FocusHeir = (around) =>
  around.at(-1)?.closest('main, [role="dialog"]')?.querySelector<HTMLElement>(".composer textarea:enabled");

/** Ossen has a name, not an address. */
const calledBy = (slug: string) => (agentCallName(slug) === slug ? `@${slug}` : agentCallName(slug));

/**
 * True for an outright skip and for a form in which each question was left at null; a form without
 * any answers counts too, as every holds for an empty list. A plain string is no skip.
 */
const isSkip = (answer: AskUserAnswer | null): boolean =>
  typeof answer === "object" &&
  answer !== null &&
  (answer.kind === "skip" || Object.values(answer.answers).every((text) => text === null));

/**
 * The written text is trimmed and cleaned just as it is on its way through the answer field and
 * respond, so "yes " matches a sent "yes". Answers of a form count as typed, because the form's
 * draft is those answers.
 */
const isTyped = (answer: AskUserAnswer, written: string): boolean =>
  typeof answer === "string" ? answer === cleanAskAnswer(written.trim()) : answer.kind === "answers";

/** A question on which an agent stands still, and its answer. */
export function AskUserCard(props: AskUserCardProps) {
  const { requestId, agentSlug, payload, resolved = false, onRespond, onOvertaken } = props;
  // The effect below depends on ask, so the same payload has to give the same object from one
  // render to the next.
  const ask = useMemo(() => readAskPayload(payload), [payload]);
  /** What was answered here; the caller's word on it goes first. */
  const [given, setGiven] = useState<AskUserAnswer | null>(null);
  const [wasResolved, setWasResolved] = useState(resolved);
  // Once seen, resolved sticks, even if the prop turns false again. The check on wasResolved keeps
  // this update during rendering from repeating itself endlessly.
  if (resolved && !wasResolved) setWasResolved(true);
  // An answer that has not come through counts only as long as its user may give one.
  const answered = wasResolved || (given !== null && onRespond !== undefined);
  const card = useKeptFocus<HTMLElement>(messageBox);
  const keptAs = answerTo(requestId, props.conversationId);
  const [written, write] = useKeptText(keptAs);
  const { resolvedValue, resolvedAnswers } = props;
  // Emptying the draft first makes the next run stop at the guard, so one draft is reported once.
  // Words that are part of the accepted answer are left out: with "blue" written, a resolved
  // "blue" reports nothing, while a resolved "red" hands "blue" to onOvertaken.
  useEffect(() => {
    if (!resolved || !written) return;
    write("");
    const said = [resolvedValue, ...Object.values(resolvedAnswers ?? {})];
    const words = typedWords(ask, written).filter((text) => !said.includes(cleanAskAnswer(text)));
    if (words.length > 0) onOvertaken?.(words.join("\n"));
  }, [resolved, written, write, ask, resolvedValue, resolvedAnswers, onOvertaken]);

  // A typed answer keeps its draft here, and the effect above clears it when resolved comes in. So
  // if the answer does not come through and the controls return, the words are still in the field.
  const respond = (answer: AskUserAnswer) => {
    if (answered) return;
    // Cleaned before it is stored, so that the outcome shown here and the answer sent are the same
    // text.
    const next = typeof answer === "string" ? cleanAskAnswer(answer) : answer;
    setGiven(next);
    // Who presses something else gives up what they typed.
    if (!isTyped(next, written)) write("");
    // The pressed button goes.
    if (!writeOn(card.current)) card.current?.focus();
    onRespond?.(requestId, next);
  };

  return (
    <section
      ref={card}
      className={mergeClassNames("ask ask-user", answered ? "answered" : "waits")}
      aria-label="Question"
      tabIndex={-1}
    >
      <div className="ask-title">
        <Icon icon={MessageCircleQuestionMark} className={answered ? "faint" : "tone-attention"} />
        <span className="grow">
          <span className="bot">{calledBy(agentSlug)}</span> asks
        </span>
        <UrgentAlertToggle agentSlug={agentSlug} />
      </div>
      <div className="ask-text">{renderAskText(ask.title)}</div>
      {ask.description && <div className="ask-more">{renderAskText(ask.description)}</div>}
      {answered ? (
        <Outcome ask={ask} given={given} {...props} />
      ) : (
        onRespond && <AnswerControls {...{ keptAs, ask }} onAnswer={respond} />
      )}
    </section>
  );
}

/**
 * Takes the agent's slug and no request id, so the switch concerns the agent and not this one
 * question.
 */
function UrgentAlertToggle({ agentSlug }: { agentSlug: string }) {
  const { demoted, toggle } = useDemotedAgent(agentSlug);
  return (
    <IconButton
      icon={demoted ? BellOff : Bell}
      label={demoted ? "Re-enable urgent alerts" : "Mute urgent alerts"}
      tooltip={
        demoted
          ? `Re-enable urgent (DND-piercing) alerts from ${calledBy(agentSlug)}`
          : `Mute urgent alerts from ${calledBy(agentSlug)} (keeps normal notifications)`
      }
      className="flush-end"
      onClick={toggle}
    />
  );
}

type ReadAsk = ReturnType<typeof readAskPayload>;

/** What of a kept answer was typed, not chosen. */
function typedWords({ questions }: ReadAsk, written: string): string[] {
  // Only a form keeps JSON. The draft of a single question is plain text, on which the parser
  // would throw.
  const answers = questions && readAnswers(written);
  // Questions with options, skipped ones and open ones become "" and drop out below. With options
  // for "colour" only, {"colour":"red","name":" Bo "} gives ["Bo"].
  const texts = answers
    ? questions.map(({ key, options }) => (options?.length ? "" : (answers.get(key) ?? "")))
    : [written];
  return texts.map((text) => text.trim()).filter(Boolean);
}

interface AnswerControlsProps {
  keptAs: string;
  ask: ReadAsk;
  onAnswer: (answer: AskUserAnswer) => void;
}

/**
 * The order of the checks matters: a payload with questions gets the form whatever its type says.
 * The form draws its own skip buttons, so it takes skippable rather than the button made here.
 */
function AnswerControls({ keptAs, ask, onAnswer }: AnswerControlsProps) {
  const { type, options, questions, placeholder, skippable, allow_custom: takesText } = ask;
  const skip = skippable && (
    <Button kind="quiet" onClick={() => onAnswer({ kind: "skip" })}>
      Skip
    </Button>
  );
  if (questions) return <AskUserQuestionForm {...{ keptAs, questions, skippable }} onSubmit={onAnswer} />;
  if (type === "confirm") {
    return (
      <div className="ask-acts">
        <Button kind="primary" onClick={() => onAnswer("confirmed")}>
          Confirm
        </Button>
        <Button onClick={() => onAnswer("declined")}>Cancel</Button>
        {skip}
      </div>
    );
  }
  if (type === "text_input") {
    // Serves as the accessible label too, since this field has no other visible name.
    const hint = placeholder ?? "Type your response...";
    return (
      <AnswerField keptAs={keptAs} label={hint} placeholder={hint} onSend={onAnswer}>
        {skip}
      </AnswerField>
    );
  }
  // A choice with neither options nor free text has nothing to press, and a type not handled above
  // gets no controls either.
  if (type !== "choice" || !(options || takesText)) return null;
  // The row also appears without options if there is a skip button, and the typed field can stand
  // beside the options or alone.
  return (
    <>
      {(options || skip) && (
        <div className="ask-acts">
          <ShownPart of={options ?? []} atOnce={CHOICES_AT_ONCE}>
            {({ value, label, description }, index) => (
              <Button key={index} title={description} onClick={() => onAnswer(value)}>
                {label}
              </Button>
            )}
          </ShownPart>
          {skip}
        </div>
      )}
      {takesText && (
        <AnswerField
          keptAs={keptAs}
          label="Type your own answer"
          placeholder={placeholder ?? "Type your own answer"}
          onSend={onAnswer}
        />
      )}
    </>
  );
}

interface OutcomeProps extends AskUserCardProps {
  ask: ReadAsk;
  given: AskUserAnswer | null;
}

function Outcome({ ask, given, resolvedValue, resolvedBy, resolvedSkipped, resolvedAnswers }: OutcomeProps) {
  const answeredElsewhere = resolvedValue !== undefined || resolvedAnswers !== undefined;
  // A skip made here gives way to an answer that the caller reports: skipped here but resolved as
  // "blue", the card shows "blue".
  if (resolvedSkipped || (isSkip(given) && !answeredElsewhere)) {
    return (
      <OutcomeLine state="skipped">
        ↷ Skipped
        {resolvedBy && ` by ${resolvedBy}`}
      </OutcomeLine>
    );
  }
  // Answers by key need the questions for their titles. Without questions the code falls through
  // to the single value, and with no value either the line just says "Answered".
  const answers = resolvedAnswers ?? (typeof given === "object" && given?.kind === "answers" ? given.answers : null);
  if (ask.questions && answers) return <AskUserAnswerSummary questions={ask.questions} answers={answers} />;
  const value = resolvedValue ?? (typeof given === "string" ? given : null);
  return (
    <OutcomeLine state="answered">
      ✓ {resolvedBy || "You"} answered: <b className="strong">{value ? askValueLabel(ask, value) : "Answered"}</b>
    </OutcomeLine>
  );
}

const OutcomeLine = ({ state, children }: { state: "answered" | "skipped"; children: ReactNode }) => (
  <div className="ask-outcome" role="status" data-ask-state={state}>
    {children}
  </div>
);

export interface AskUserAnswerSummaryProps {
  questions: readonly AskUserQuestion[];
  answers: AskUserAnswers;
}

/**
 * Rows follow the order of the questions, so an answer whose key belongs to no question is not
 * shown. A missing, null or empty answer still gets its row, in the faint style.
 */
export function AskUserAnswerSummary({ questions, answers }: AskUserAnswerSummaryProps) {
  return (
    <ul className="ask-outcome" data-ask-state="answered">
      {questions.map((question) => {
        const answer = answers[question.key];
        return (
          <li key={question.key}>
            {question.title}: <b className={answer ? "strong" : "faint"}>{askAnswerLabel(question, answer)}</b>
          </li>
        );
      })}
    </ul>
  );
}
