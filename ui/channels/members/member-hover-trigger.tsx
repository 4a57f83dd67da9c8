/*
 * Shows a preview card once the pointer has rested on an element, or at once on keyboard focus.
 * `MemberHoverTrigger` returns its child untouched when disabled or without an opener; otherwise
 * `HoverTrigger` clones the child and adds handlers that first call the child's own. `anchor`
 * drives the rendering, while the module's `hideShown` lets a new card close the one shown by
 * another trigger.
 */
import { isFocusVisible, registerEscapeListener } from "@core";
import {
  cloneElement,
  type HTMLAttributes,
  type ReactElement,
  useCallback,
  useContext,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import type { ProfileTarget } from "./member-entry";
import { MemberHoverCard } from "./member-hover-card";
import { ProfileOpenContext } from "./profile-context";

export const HOVER_SHOW_DELAY_MS = 400;
export const HOVER_HIDE_DELAY_MS = 150;

/** One card shows in the whole window; this hides it. */
let hideShown: (() => void) | null = null;

export interface MemberHoverTriggerProps {
  target: ProfileTarget;
  enabled?: boolean;
  children: ReactElement<HTMLAttributes<HTMLElement>>;
}

/** Shows who somebody is while the pointer or the keyboard rests on their name. */
export function MemberHoverTrigger({ target, enabled = true, children }: MemberHoverTriggerProps) {
  const opener = useContext(ProfileOpenContext);
  return enabled && opener ? (
    <HoverTrigger target={target} onOpen={opener.open}>
      {children}
    </HoverTrigger>
  ) : (
    children
  );
}

interface HoverTriggerProps extends Pick<MemberHoverTriggerProps, "target" | "children"> {
  onOpen: (target: ProfileTarget) => void;
}

function HoverTrigger({ target, onOpen, children }: HoverTriggerProps) {
  const id = useId();
  const card = useRef<HTMLDivElement>(null);
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // Holds the same element as `anchor`, but handlers and timers can read it at once, without
  // waiting for a render.
  const shownAt = useRef<HTMLElement | null>(null);
  // Holds either a pending show or a pending hide, so clearing it cancels whichever is due.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  // Must keep its identity between renders: `hideShown` is compared with it, and a new function
  // would make the effects below clean up and hide the card.
  const hide = useCallback(() => {
    clearTimeout(timer.current);
    if (hideShown === hide) hideShown = null;
    // The focus goes back before the two lines below. Focusing the name runs `onFocus`, which may
    // call `show` again, and clearing afterwards undoes that.
    if (card.current?.contains(document.activeElement)) shownAt.current?.focus({ preventScroll: true });
    shownAt.current = null;
    setAnchor(null);
  }, []);
  const show = (element: HTMLElement) => {
    clearTimeout(timer.current);
    // Closes the card of another trigger before this one takes its place.
    if (hideShown !== hide) hideShown?.();
    hideShown = hide;
    shownAt.current = element;
    setAnchor(element);
  };
  const hideSoon = () => {
    clearTimeout(timer.current);
    // With no card open, leaving only cancels the pending show: a pointer gone after 300 of the
    // 400 ms shows nothing.
    if (shownAt.current) timer.current = setTimeout(hide, HOVER_HIDE_DELAY_MS);
  };

  // On unmount this clears the timer and gives up `hideShown`.
  useEffect(() => hide, [hide]);
  useEffect(() => (anchor ? registerEscapeListener(hide) : undefined), [anchor, hide]);

  const own = children.props;
  const trigger = cloneElement(children, {
    "aria-describedby": anchor ? id : own["aria-describedby"],
    onPointerEnter: (event) => {
      own.onPointerEnter?.(event);
      // `currentTarget` is only set while the event is handled, so it is read now for the timer to
      // use later.
      const element = event.currentTarget;
      clearTimeout(timer.current);
      // The pending hide is already cancelled above, so a pointer that comes back within 150 ms
      // keeps the card.
      if (shownAt.current) return;
      // The element may have left the page during the delay.
      timer.current = setTimeout(() => element.isConnected && show(element), HOVER_SHOW_DELAY_MS);
    },
    onPointerLeave: (event) => {
      own.onPointerLeave?.(event);
      hideSoon();
    },
    onMouseDown: (event) => {
      own.onMouseDown?.(event);
      // A press cancels a pending show too, so the card doesn't come up over what the click opens.
      hide();
    },
    onFocus: (event) => {
      own.onFocus?.(event);
      if (isFocusVisible(event.currentTarget)) show(event.currentTarget);
    },
    onBlur: (event) => {
      own.onBlur?.(event);
      // Focus that moves into the card is not a departure, and the card must stay for its button
      // to be usable.
      if (!card.current?.contains(event.relatedTarget)) hide();
    },
    onKeyDown: (event) => {
      own.onKeyDown?.(event);
      const first = card.current?.querySelector("button");
      // The card is drawn in a portal, so Tab would not reach it from the name; the focus is moved
      // to its first button by hand. Shift+Tab goes back as usual.
      if (event.key !== "Tab" || event.shiftKey || !first) return;
      event.preventDefault();
      first.focus();
    },
  });

  return (
    <>
      {trigger}
      {anchor && (
        <MemberHoverCard
          ref={card}
          id={id}
          target={target}
          anchor={anchor}
          onPointerEnter={() => clearTimeout(timer.current)}
          onPointerLeave={hideSoon}
          onHide={hide}
          onOpen={() => {
            hide();
            onOpen(target);
          }}
        />
      )}
    </>
  );
}
