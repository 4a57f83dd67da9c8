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

export const answerTo = (requestId: string) => `answer:${requestId}`;

export interface AnswerFieldProps {
  /** The question's id: what is written stays with it until the question is answered. */
  requestId: string;
  label: string;
  placeholder: string;
  onSend: (text: string) => void;
  children?: ReactNode;
}

/** One typed answer, sent by its button or by Enter. */
export function AnswerField({ requestId, label, placeholder, onSend, children }: AnswerFieldProps) {
  const [text, setText] = useKeptText(answerTo(requestId));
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
