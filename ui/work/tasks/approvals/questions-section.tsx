/*
 * Shows the questions of a task, open ones first with a form, then the answered ones with what was
 * said. An answer may be typed text, picked options or both, and is sent through the shared
 * approval actions, which reload the task afterwards. Typed text is kept under a key made from the
 * question's id, so the answered row can find words that were still being written and hand them
 * on.
 */
import { Button, Chip, Field, Icon, StateLabel, useKeptText } from "@core";
import { Check, MessageCircleQuestionMark } from "lucide-react";
import { useState } from "react";
import type { CrewlineQuestion } from "../../../crewline";
import { TaskSection } from "../parts/section";
import { answerTaskQuestion } from "./approval-operations";
import type { ApprovalActions } from "./use-approval-actions";
import { type OnOvertaken, useOvertaken } from "./use-overtaken";

/**
 * Serves as the key of the kept text and as the key of the running action. OpenQuestion and
 * AnsweredQuestion must agree on it.
 */
const answerTo = (questionId: string) => `answer:${questionId}`;

/**
 * Any status but "answered" leaves a question open to an answer.
 */
const isOpen = ({ status }: CrewlineQuestion) => status !== "answered";

interface QuestionsSectionProps {
  questions: readonly CrewlineQuestion[];
  actions: ApprovalActions;
  onOvertaken: OnOvertaken;
}

export function QuestionsSection({ questions, actions, onOvertaken }: QuestionsSectionProps) {
  const open = questions.filter(isOpen);
  return (
    <TaskSection title="Questions" count={open.length}>
      {open.map((question) => (
        <OpenQuestion key={question.id} question={question} actions={actions} />
      ))}
      {questions
        .filter((question) => !isOpen(question))
        .map((question) => (
          <AnsweredQuestion key={question.id} question={question} onOvertaken={onOvertaken} />
        ))}
    </TaskSection>
  );
}

function OpenQuestion({ question, actions }: { question: CrewlineQuestion; actions: ApprovalActions }) {
  const { id, context, options, allowCustomAnswer } = question;
  const [text, setText, endText] = useKeptText(answerTo(id));
  /** In the order in which they were pressed. */
  const [picked, setPicked] = useState<readonly string[]>([]);
  // Without options the field is shown even if allowCustomAnswer is false, as there would be no
  // other way to answer.
  const hasField = allowCustomAnswer || options.length === 0;
  // One of the two is enough: spaces alone do not count, but a picked option with no text does.
  const isAnswered = text.trim() !== "" || picked.length > 0;
  const answer = actions.button(answerTo(id), async () => {
    // Options go out in the order of their last press: pressing A, then B, then releasing A and
    // pressing it again sends [B, A]. If this call throws, endText is not reached and the typed
    // text stays.
    await answerTaskQuestion(id, { answer: text.trim(), selectedOptions: picked });
    endText();
  });
  return (
    <div className="item">
      <Icon icon={MessageCircleQuestionMark} className="mark tone-attention" />
      <form
        className="item-body"
        onSubmit={(event) => {
          event.preventDefault();
          if (isAnswered) answer.onClick();
        }}
      >
        <span className="item-title">{question.question}</span>
        {context && <span className="task-said">{context}</span>}
        {options.length > 0 && (
          <div className="acts task-options">
            {options.map((option) => (
              <Chip
                key={option}
                pressed={picked.includes(option)}
                onChange={(on) =>
                  setPicked((before) => [...before.filter((one) => one !== option), ...(on ? [option] : [])])
                }
              >
                {option}
              </Chip>
            ))}
          </div>
        )}
        <div className="ask-answer">
          {hasField && (
            <Field
              aria-label={`Answer to: ${question.question}`}
              placeholder="Type an answer…"
              value={text}
              onChange={(event) => setText(event.target.value)}
            />
          )}
          <Button {...answer} disabled={answer.disabled || !isAnswered}>
            Answer
          </Button>
        </div>
      </form>
    </div>
  );
}

interface AnsweredQuestionProps {
  question: CrewlineQuestion;
  onOvertaken: OnOvertaken;
}

function AnsweredQuestion({ question, onOvertaken }: AnsweredQuestionProps) {
  const { id, context, selectedOptions, answer, answeredBy } = question;
  // Only the typed part is compared with the kept words; picked options play no role in whether
  // those words are handed on.
  useOvertaken(answerTo(id), "The question was answered.", answer, onOvertaken);
  // Options come first, then the text, with a missing answer dropped: ["Red", "Blue"] and "soon"
  // give "Red · Blue · soon".
  const said = [...selectedOptions, answer].filter(Boolean).join(" · ");
  return (
    <div className="item">
      <Icon icon={Check} className="mark" />
      <div className="item-body">
        <span className="item-line">
          <span className="item-title">{question.question}</span>
          <StateLabel>answered</StateLabel>
        </span>
        {context && <span className="task-said">{context}</span>}
        <span className="task-said">
          ↳ {said}
          {answeredBy && ` — ${answeredBy}`}
        </span>
      </div>
    </div>
  );
}
