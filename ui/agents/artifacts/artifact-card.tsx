/*
 * Draws an artifact as one button with its icon, title, kind and the beginning of its content. It
 * keeps no state: a click goes straight to onOpen.
 */
import { Clamp, Icon } from "@core";
import { ARTIFACT_KINDS } from "./artifact-kinds";
import "./artifacts.css";
import type { Artifact } from "./parse-artifacts";

/**
 * Counted before line breaks become blanks, so a break of two characters uses up two of the 120.
 */
const PREVIEW_LENGTH = 120;

export interface ArtifactCardProps {
  artifact: Artifact;
  onOpen: () => void;
}

/** An artifact in the message that brought it. */
export function ArtifactCard({ artifact: { title, type, content }, onOpen }: ArtifactCardProps) {
  const { label, icon } = ARTIFACT_KINDS[type] ?? ARTIFACT_KINDS.code;
  return (
    <button type="button" className="obj artifact-card" onClick={onOpen}>
      <span className="gut">
        <Icon icon={icon} />
      </span>
      <span className="obj-title">
        <b className="cut grow">{title}</b>
        <span className="meta">{label}</span>
      </span>
      <Clamp className="peek">{content.slice(0, PREVIEW_LENGTH).replace(/\r?\n/g, " ")}</Clamp>
    </button>
  );
}
