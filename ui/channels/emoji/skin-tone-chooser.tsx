import { useRoving } from "@core";
import { useLayoutEffect, useRef, useState } from "react";
import { applySkinTone, SKIN_TONES } from "./skin-tones";

const SAMPLE = "👋";

export interface SkinToneChooserProps {
  tone: number;
  onChange: (tone: number) => void;
}

/** A button with the present tone; pressed, it gives way to all six. */
export function SkinToneChooser({ tone, onChange }: SkinToneChooserProps) {
  const [open, setOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  const choose = (id: number) => {
    onChange(id);
    setOpen(false);
    requestAnimationFrame(() => opener.current?.focus());
  };
  return open ? (
    <SkinTones tone={tone} onMove={onChange} onChoose={choose} />
  ) : (
    <button ref={opener} type="button" className="btn quiet small flush" onClick={() => setOpen(true)}>
      {applySkinTone(SAMPLE, tone)} Skin Tone
    </button>
  );
}

interface SkinTonesProps {
  tone: number;
  onMove: (tone: number) => void;
  onChoose: (tone: number) => void;
}

function SkinTones({ tone, onMove, onChoose }: SkinTonesProps) {
  const group = useRef<HTMLDivElement>(null);
  const roving = useRoving<number>({
    values: SKIN_TONES.map(({ id }) => id),
    disabled: SKIN_TONES.map(() => false),
    current: tone,
    onMove,
  });
  useLayoutEffect(() => group.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus(), []);
  return (
    <div ref={group} role="radiogroup" aria-label="Skin tone" className="emoji-tones">
      {SKIN_TONES.map(({ id, label }) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot show an emoji
        <button
          key={id}
          type="button"
          role="radio"
          className="emoji-cell"
          aria-checked={id === tone}
          aria-label={label}
          title={label}
          onClick={() => onChoose(id)}
          {...roving(id)}
        >
          {applySkinTone(SAMPLE, id)}
        </button>
      ))}
    </div>
  );
}
