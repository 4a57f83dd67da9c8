/*
 * Draws the small profile preview beside a name, with the picture, the name lines, an agent's
 * description and a button to the full profile. It keeps no state: the trigger mounts it, and its
 * callbacks decide when it goes away. Who is shown comes from `ProfileContext`, and without a view
 * nothing is drawn.
 */
import { Button, Clamp, OverlayPortal, useOverlayPosition } from "@core";
import { type KeyboardEvent, type RefObject, useContext } from "react";
import type { ProfileTarget } from "./member-entry";
import { MemberNameLines } from "./member-name-lines";
import { ProfileAvatar } from "./profile-avatar";
import { ProfileContext } from "./profile-context";
import "./members.css";

const AVATAR_SIZE = 72;

export interface MemberHoverCardProps {
  ref: RefObject<HTMLDivElement | null>;
  id: string;
  target: ProfileTarget;
  anchor: HTMLElement;
  onPointerEnter: () => void;
  onPointerLeave: () => void;
  onHide: () => void;
  onOpen: () => void;
}

export function MemberHoverCard(props: MemberHoverCardProps) {
  // What remains in `pointer` is the enter and leave handlers, which are spread onto the card.
  const { ref, id, target, anchor, onHide, onOpen, ...pointer } = props;
  const view = useContext(ProfileContext)?.view(target);
  // Hooks must run in the same order on each render, so this one stands before the early return
  // and copes with a missing view.
  const { style } = useOverlayPosition(ref, anchor, { placement: "bottom-start", gap: 6, content: view?.name });
  if (!view) return null;
  // Escape is kept from handlers further out, which might close more than the card. Tab keeps its
  // default, so the focus moves on after `onHide` has put it back on the name.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Escape") event.stopPropagation();
    if (event.key === "Escape" || event.key === "Tab") onHide();
  };
  return (
    <OverlayPortal>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div
        ref={ref}
        id={id}
        role="group"
        aria-label={`${view.name} profile preview`}
        className="tq-menu member-card"
        style={style}
        onKeyDown={onKeyDown}
        {...pointer}
      >
        <div className="member-card-head">
          <ProfileAvatar view={view} size={AVATAR_SIZE} />
          <MemberNameLines view={view} />
        </div>
        {view.kind === "agent" && view.description && <Clamp as="p">{view.description}</Clamp>}
        <Button onClick={onOpen}>View profile</Button>
      </div>
    </OverlayPortal>
  );
}
