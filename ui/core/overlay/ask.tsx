import { Info, PencilLine } from "lucide-react";
import { type ReactNode, useId, useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import { useWrites } from "../data/use-writes";
import { Button } from "../look/button";
import { Field } from "../look/field";
import { onUserAuthCleared } from "../session";
import { ConfirmDialog, type ConfirmDialogProps } from "./confirm-dialog";
import { QuestionDialog } from "./question-dialog";

/** Shows a dialog that belongs to no screen, until it has its answer. With the session of who was asked it is declined. */
function ask<T>(declined: T, draw: (answer: (value: T) => void) => ReactNode): Promise<T> {
  return new Promise((resolve) => {
    const root = createRoot(document.createElement("div"));
    const answer = (value: T) => {
      stop();
      root.unmount();
      resolve(value);
    };
    const stop = onUserAuthCleared(() => answer(declined));
    root.render(draw(answer));
  });
}

/** A text alone has its first line as the title. */
function titled<Q extends { title: string }>(question: string | Q): Q | { title: string; message?: string } {
  if (typeof question !== "string") return question;
  const [title = "", ...rest] = question.trim().split("\n");
  return { title, message: rest.join("\n").trim() || undefined };
}

export interface ConfirmQuestion
  extends Omit<ConfirmDialogProps, "open" | "busy" | "error" | "onConfirm" | "onCancel"> {
  /** Does what was asked about. The question stays until that has worked, and says why it has not. */
  act?: () => Promise<unknown>;
}

/** True when the user confirms, and what they confirmed is done; "Cancel" and Escape decline. */
export function askConfirm(question: string | ConfirmQuestion): Promise<boolean> {
  return ask(false, (answer) => <AskedQuestion {...titled(question)} onAnswer={answer} />);
}

function AskedQuestion({ act, onAnswer, ...question }: ConfirmQuestion & { onAnswer: (isDone: boolean) => void }) {
  const { error, running, write } = useWrites();
  const confirm = () =>
    void write(
      "act",
      async () => act?.(),
      () => onAnswer(true),
    );
  return (
    <ConfirmDialog
      open
      {...question}
      busy={running("act")}
      error={error}
      onConfirm={act ? confirm : () => onAnswer(true)}
      onCancel={() => onAnswer(false)}
    />
  );
}

export interface Notice {
  title: string;
  message?: string;
  closeLabel?: string;
}

/** Tells something that the user has to have seen. */
export function showNotice(notice: string | Notice): Promise<void> {
  return ask(undefined, (answer) => <NoticeDialog {...titled(notice)} onClose={() => answer(undefined)} />);
}

function NoticeDialog({ title, message, closeLabel = "OK", onClose }: Notice & { onClose: () => void }) {
  const close = useRef<HTMLButtonElement>(null);
  return (
    <QuestionDialog
      title={title}
      message={message}
      icon={Info}
      initialFocusRef={close}
      onCancel={onClose}
      answers={
        <Button ref={close} kind="primary" onClick={onClose}>
          {closeLabel}
        </Button>
      }
    />
  );
}

export interface TextQuestion {
  title: string;
  message?: string;
  initial?: string;
  placeholder?: string;
  maxLength?: number;
  confirmLabel?: string;
  cancelLabel?: string;
}

/** The text that the user enters, which may be empty; null when they decline. */
export function askText(question: string | TextQuestion): Promise<string | null> {
  return ask<string | null>(null, (answer) => <TextDialog {...titled(question)} onAnswer={answer} />);
}

function TextDialog(props: TextQuestion & { onAnswer: (text: string | null) => void }) {
  const { title, message, initial = "", placeholder, maxLength, onAnswer } = props;
  const { confirmLabel = "OK", cancelLabel = "Cancel" } = props;
  const [text, setText] = useState(initial);
  const field = useRef<HTMLInputElement>(null);
  const formId = useId();
  const cancel = () => onAnswer(null);
  return (
    <QuestionDialog
      title={title}
      message={message}
      icon={PencilLine}
      initialFocusRef={field}
      onCancel={cancel}
      answers={
        <>
          <Button onClick={cancel}>{cancelLabel}</Button>
          <Button kind="primary" type="submit" form={formId}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        onSubmit={(event) => {
          event.preventDefault();
          onAnswer(text);
        }}
      >
        <Field
          ref={field}
          aria-label={title}
          value={text}
          placeholder={placeholder}
          maxLength={maxLength}
          onChange={(event) => setText(event.target.value)}
          onFocus={(event) => event.target.select()}
        />
      </form>
    </QuestionDialog>
  );
}
