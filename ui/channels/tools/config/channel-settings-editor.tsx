/*
 * Shows the text of a channel's settings as switches, number fields and rows of reaction triggers,
 * and hands back a whole new text on each change. The text belongs to the parent: it is parsed
 * again on each render, and the fields draw their values from that. A control passes a complete
 * settings object up to `change`, which turns it into text and calls `onChange`. Because such an
 * object starts as a copy of the parsed one, keys without a field survive an edit.
 */
import { Field, focusSoon, Icon, IconButton, Switch, useKeptFocus } from "@core";
import { ArrowRight, Plus, X } from "lucide-react";
import { useId, useRef, useState } from "react";
import {
  type ChannelSettings,
  isSwitchedOn,
  type NumberField,
  type ReactionTrigger,
  reactionTriggers,
  readChannelSettings,
  SETTINGS_SECTIONS,
  type SettingsField,
  settingsText,
  shownNumber,
  typedNumber,
  withNewTrigger,
  withTriggers,
} from "./channel-settings";

export interface ChannelSettingsEditorProps {
  /** That of `settings.json`. */
  text: string;
  disabled: boolean;
  onChange: (text: string) => void;
}

/** The settings of a channel as fields; what they do not show stays in the text. */
export function ChannelSettingsEditor({ text, disabled, onChange }: ChannelSettingsEditorProps) {
  const settings = readChannelSettings(text);
  // Null also comes for valid JSON that is no object, such as `[1]`: there would be nothing to
  // spread a change over.
  if (!settings) return <p className="config-note">Invalid JSON</p>;
  const change = (next: ChannelSettings) => onChange(settingsText(next));
  return (
    <fieldset className="config-settings" disabled={disabled}>
      {SETTINGS_SECTIONS.map(({ title, fields }) => (
        <section key={title} aria-label={title}>
          <div className="rule">
            <h2>{title}</h2>
          </div>
          {fields.map((field) => (
            <Setting key={field.key} field={field} settings={settings} onChange={change} />
          ))}
          {title === "Reaction triggers" && <Triggers settings={settings} onChange={change} />}
        </section>
      ))}
    </fieldset>
  );
}

interface SettingProps<F> {
  field: F;
  settings: ChannelSettings;
  onChange: (settings: ChannelSettings) => void;
}

function Setting({ field, settings, onChange }: SettingProps<SettingsField>) {
  const id = useId();
  const { key, label } = field;
  return (
    <div className="config-setting">
      <label htmlFor={id}>{label}</label>
      {field.kind === "switch" ? (
        <Switch
          id={id}
          checked={isSwitchedOn(settings, key)}
          onChange={(isOn) => onChange({ ...settings, [key]: isOn })}
        />
      ) : (
        <NumberSetting id={id} field={field} settings={settings} onChange={onChange} />
      )}
    </div>
  );
}

function NumberSetting({ id, field, settings, onChange }: SettingProps<NumberField> & { id: string }) {
  // An emptied field stays empty for as long as somebody writes in it.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <Field
      id={id}
      type="number"
      min={field.least}
      max={field.most}
      step={field.step}
      value={typed ?? shownNumber(settings, field)}
      onChange={({ target: { value } }) => {
        // What was typed is kept beside what is stored. Typing "5.9" stores 5 while the field
        // still reads "5.9", and an emptied field stores null, for which `shownNumber` would at
        // once put the usual number back. Leaving the field drops the typed text and shows the
        // stored value again.
        setTyped(value);
        onChange({ ...settings, [field.key]: typedNumber(value) });
      }}
      onBlur={() => setTyped(null)}
    />
  );
}

function Triggers({ settings, onChange }: Omit<SettingProps<never>, "field">) {
  const triggers = reactionTriggers(settings);
  const region = useKeptFocus<HTMLDivElement>();
  const rows = useRef<HTMLUListElement>(null);
  // Without a trigger this removes the row, with one it replaces it. `toSpliced` works on a copy,
  // so the rows of this render stay as they are.
  const replace = (index: number, ...trigger: ReactionTrigger[]) =>
    onChange(withTriggers(settings, triggers.toSpliced(index, 1, ...trigger)));
  const add = () => {
    // Gives the same settings back while a row without an emoji exists, so a second press adds no
    // second empty row.
    onChange(withNewTrigger(settings));
    // The row exists only once the parent has passed the new text down, so the field is looked up
    // later. The first input in the row is the emoji.
    focusSoon(() => rows.current?.querySelector<HTMLElement>("li:last-child input") ?? null);
  };
  // Rows are keyed by place because the emoji is itself being typed: as a key it would mount a new
  // input, without focus, at each character.
  return (
    <div ref={region}>
      <p className="config-note meta">
        React with a mapped emoji to dispatch that agent onto the message. The reacted text is fenced as untrusted data
        in the agent’s focus instruction.
      </p>
      <ul ref={rows}>
        {triggers.map(([emoji, agent], index) => (
          <li key={index} className="config-trigger">
            <Field
              aria-label="Emoji"
              placeholder="🤖"
              value={emoji}
              onChange={({ target }) => replace(index, [target.value, agent])}
            />
            <Icon icon={ArrowRight} />
            <Field
              mono
              aria-label="Agent"
              placeholder="agent-slug"
              value={agent}
              onChange={({ target }) => replace(index, [emoji, target.value])}
            />
            <IconButton icon={X} label="Remove" onClick={() => replace(index)} />
          </li>
        ))}
      </ul>
      <button type="button" className="config-add" onClick={add}>
        <Icon icon={Plus} />
        Add trigger
      </button>
    </div>
  );
}
