import { Button, Field, type FieldProps, isComposingKeyEvent, useImeComposition, useKeptText } from "@core";
import type { ReactNode } from "react";

export interface TypedAnswerProps extends FieldProps {
  /** Enter was pressed, and not to end a composition. */
  onEnter: () => void;
}

export function TypedAnswer({ onEnter, ...field }: TypedAnswerProps) {
  const { composingRef, handlers } = useImeComposition();
  return (
    <Field
      {...handlers}
      onKeyDown={(event) => {
        if (event.key !== "Enter" || isComposingKeyEvent(event.nativeEvent, composingRef)) return;
        event.preventDefault();
        onEnter();
      }}
      {...field}
    />
  );
}

/** Of a question in a conversation it names that, too: nobody else tells when it is over. */
export const answerTo = (requestId: string, conversationId?: string | null) =>
  `answer:${conversationId ? `${conversationId}/` : ""}${requestId}`;

export interface AnswerFieldProps {
  /** Under which name what is written stays until the question is over. */
  keptAs: string;
  label: string;
  placeholder: string;
  onSend: (text: string) => void;
  children?: ReactNode;
}

/** One typed answer, sent by its button or by Enter. */
export function AnswerField({ keptAs, label, placeholder, onSend, children }: AnswerFieldProps) {
  const [text, setText] = useKeptText(keptAs);
  const answer = text.trim();
  const send = () => {
    if (answer) onSend(answer);
  };
  return (
    <div className="ask-answer">
      <TypedAnswer
        aria-label={label}
        placeholder={placeholder}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onEnter={send}
      />
      <Button disabled={!answer} onClick={send}>
        Send
      </Button>
      {children}
    </div>
  );
}
