/*
 * Gives each artifact kind its label and icon, for the card and the panel alike.
 */
import { AppWindow, ChartNetwork, Component, FileCode, FileText, Image, type LucideIcon } from "lucide-react";
import type { ArtifactKind } from "./parse-artifacts";

export interface ArtifactKindLook {
  label: string;
  icon: LucideIcon;
}

/**
 * The Record type makes the compiler ask for an entry whenever ArtifactKind gains a member.
 */
export const ARTIFACT_KINDS: Record<ArtifactKind, ArtifactKindLook> = {
  code: { label: "Code", icon: FileCode },
  html: { label: "HTML", icon: AppWindow },
  svg: { label: "SVG", icon: Image },
  mermaid: { label: "Diagram", icon: ChartNetwork },
  markdown: { label: "Document", icon: FileText },
  react: { label: "Component", icon: Component },
};
