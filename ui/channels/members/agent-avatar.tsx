/*
 * Draws an agent's avatar as a picture, a short glyph or a fallback, by what `avatarKind` makes of
 * the string. A picture that fails to load gives way to the fallback too.
 */
import { Icon, LoadedImage } from "@core";
import { Bot } from "lucide-react";
import { type ReactNode, useState } from "react";
import { avatarKind } from "./avatar-kind";

export interface AgentAvatarProps {
  avatar: string | null | undefined;
  imageClassName?: string;
  iconClassName?: string;
  glyphClassName?: string;
  /** Stands where there is no picture; else a bot. */
  fallback?: ReactNode;
}

/** The picture or sign that an agent was given. */
export function AgentAvatar({ avatar, imageClassName, iconClassName, glyphClassName, fallback }: AgentAvatarProps) {
  // Holds the address that failed and not a flag, so another address is tried without any reset.
  const [broken, setBroken] = useState<string | null>(null);
  const kind = avatarKind(avatar);
  const value = avatar?.trim() ?? "";
  if (kind === "image" && value !== broken) {
    return (
      <LoadedImage src={value} alt="" draggable={false} className={imageClassName} onError={() => setBroken(value)} />
    );
  }
  if (kind === "glyph") {
    return (
      <span aria-hidden className={glyphClassName}>
        {value}
      </span>
    );
  }
  return fallback ?? <Icon icon={Bot} className={iconClassName} />;
}
