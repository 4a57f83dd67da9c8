/*
 * Creates a list in two steps held by one dialog: a template row is chosen, then a name is entered
 * and sent. The step, template and name live in CreateListDialog, so they survive going back and
 * forth, while TemplateRows only reports the choice. After a successful request the caller is told
 * first and the dialog closes; after a failed one it stays open with the name still in place.
 */
import { Button, Dialog, DialogError, DialogLine, Field, isComposingKeyEvent, LinkButton, useWrites } from "@core";
import { ListPlus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { createList, LIST_TEMPLATES } from "../record";
import "./tab.css";

export interface CreateListDialogProps {
  channelSlug: string;
  onClose: () => void;
  onCreated: () => void;
}

type Template = (typeof LIST_TEMPLATES)[number];

/** Makes a list: first what it begins as, then its name. */
export function CreateListDialog({ channelSlug, onClose, onCreated }: CreateListDialogProps) {
  const [step, setStep] = useState<"template" | "name">("template");
  // Null before a choice and also for the blank list, so the step, not this, tells whether
  // something was chosen.
  const [template, setTemplate] = useState<Template | null>(null);
  const [name, setName] = useState("");
  const { error, running, write, clearError } = useWrites("Failed to create list");

  // Fills in a name only where there is none: "To-Do" for that template, nothing for a blank list.
  // A name typed before going back is kept.
  const choose = (chosen: Template | null) => {
    setTemplate(chosen);
    if (chosen && !name) setName(chosen.name);
    setStep("name");
  };
  // Without clearing, the message of a failed attempt would still stand there when the name step
  // is shown again.
  const back = () => {
    clearError();
    setStep("template");
  };
  const create = () => {
    // Enter in the field gets here without passing the disabled button, so the name is checked
    // again. Throwing inside the write sends an empty name down the same path as a failed request.
    const send = async () => {
      if (!name.trim()) throw new Error("Name is required");
      await createList(channelSlug, name.trim(), template?.key ?? null);
    };
    void write("create", send, () => {
      onCreated();
      onClose();
    });
  };

  return (
    <Dialog icon={ListPlus} title={step === "template" ? "Create a List" : "Name your List"} onClose={onClose}>
      {step === "template" ? (
        <TemplateRows onChoose={choose} />
      ) : (
        <>
          {template && (
            <p className="dialog-words acts">
              <span className="grow">{`Template: ${template.icon} ${template.name}`}</span>
              <LinkButton onClick={back}>Change</LinkButton>
            </p>
          )}
          <DialogLine>
            <Field
              autoFocus
              aria-label="List name"
              placeholder="List name"
              value={name}
              // The template's name is only a proposal: typing takes its place.
              onFocus={({ target }) => template?.name === name && target.select()}
              onChange={({ target }) => setName(target.value)}
              onKeyDown={({ key, nativeEvent }) => {
                // Enter may only confirm a word in an input method, and that must not create the
                // list.
                if (key === "Enter" && !isComposingKeyEvent(nativeEvent)) create();
              }}
            />
          </DialogLine>
          <DialogError>{error}</DialogError>
          <div className="dialog-acts">
            <Button onClick={back}>Back</Button>
            <Button
              kind="primary"
              disabled={!name.trim()}
              busy={running("create")}
              busyLabel="Creating..."
              onClick={create}
            >
              Create List
            </Button>
          </div>
        </>
      )}
    </Dialog>
  );
}

/**
 * Has no key, as it is no template of the engine: choosing it passes null, and null is what
 * createList sends.
 */
const BLANK = { icon: "📋", name: "Blank List", description: "Start from scratch with custom columns" };

function TemplateRows({ onChoose }: { onChoose: (template: Template | null) => void }) {
  // The way back from the name leads to the first of them.
  const rows = useRef<HTMLDivElement>(null);
  // Runs once per mount, and the rows are mounted anew whenever the step returns to "template".
  useEffect(() => rows.current?.querySelector("button")?.focus(), []);
  return (
    <div ref={rows} className="list-templates">
      {LIST_TEMPLATES.map((template) => (
        <TemplateRow key={template.key} template={template} onChoose={() => onChoose(template)} />
      ))}
      <TemplateRow template={BLANK} onChoose={() => onChoose(null)} />
    </div>
  );
}

/**
 * Asks for the three shown texts alone, so BLANK fits as well as an entry of LIST_TEMPLATES.
 */
interface TemplateRowProps {
  template: Record<"icon" | "name" | "description", string>;
  onChoose: () => void;
}

const TemplateRow = ({ template: { icon, name, description }, onChoose }: TemplateRowProps) => (
  <button type="button" className="item" onClick={onChoose}>
    <span className="mark">{icon}</span>
    <span className="item-body">
      <span className="strong">{name}</span>
      <span className="meta">{description}</span>
    </span>
  </button>
);
