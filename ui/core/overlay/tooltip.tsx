/*
 * Gives its one child a tooltip by cloning it with extra handlers. Hovering shows the label after
 * a delay, visible focus shows it at once, and leaving, pressing, blurring or Escape hides it. The
 * element stored as `target` both opens the bubble and anchors it. A module variable shared by all
 * instances holds the `hide` of the one showing, so that showing another closes it first.
 */
import {
  cloneElement,
  type FocusEvent,
  type HTMLAttributes,
  type ReactElement,
  type ReactNode,
  useCallback,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import { registerEscapeListener } from "./escape-stack";
import { isFocusVisible } from "./focusable";
import type { OverlayPlacement } from "./overlay-placement";
import { OverlayPortal } from "./overlay-portal";
import { useOverlayPosition } from "./use-overlay-position";

export interface TooltipProps {
  label: ReactNode;
  placement?: OverlayPlacement;
  delay?: number;
  children: ReactElement<HTMLAttributes<HTMLElement>>;
}

/** One tooltip shows in the whole page; this hides it. */
let hideShown: (() => void) | null = null;

export function Tooltip({ label, placement = "top-center", delay = 400, children }: TooltipProps) {
  const id = useId();
  const [target, setTarget] = useState<Element | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  // Keeps its identity across renders, which the comparisons with `hideShown` rely on. An instance
  // that isn't showing leaves the other's entry in place.
  const hide = useCallback(() => {
    clearTimeout(timer.current);
    if (hideShown === hide) hideShown = null;
    setTarget(null);
  }, []);
  const show = useCallback(
    (element: Element) => {
      // Focus may arrive while a hover is still waiting; its timer would show the tooltip a second
      // time.
      clearTimeout(timer.current);
      if (hideShown !== hide) hideShown?.();
      hideShown = hide;
      setTarget(element);
    },
    [hide],
  );

  // Unmounting cancels a waiting timer and gives up the `hideShown` entry.
  useEffect(() => hide, [hide]);
  useEffect(() => (target ? registerEscapeListener(hide) : undefined), [target, hide]);

  const own = children.props;
  // A label that is already the child's accessible name would be read out twice.
  const describes = target !== null && own["aria-label"] !== label;
  const child = cloneElement(children, {
    "aria-describedby": describes ? id : own["aria-describedby"],
    onPointerEnter: (event) => {
      // Cloned props replace the child's own, so each handler calls the original first.
      own.onPointerEnter?.(event);
      // Read now, since React resets `currentTarget` once the handler returns, before the timer
      // fires.
      const element = event.currentTarget;
      clearTimeout(timer.current);
      timer.current = setTimeout(() => element.isConnected && show(element), delay);
    },
    onPointerLeave: (event) => {
      own.onPointerLeave?.(event);
      hide();
    },
    onMouseDown: (event) => {
      own.onMouseDown?.(event);
      hide();
    },
    onFocus: (event: FocusEvent<HTMLElement>) => {
      own.onFocus?.(event);
      if (isFocusVisible(event.currentTarget)) show(event.currentTarget);
    },
    onBlur: (event) => {
      own.onBlur?.(event);
      hide();
    },
  });

  return (
    <>
      {child}
      {target && (
        <OverlayPortal>
          <Bubble id={id} target={target} placement={placement}>
            {label}
          </Bubble>
        </OverlayPortal>
      )}
    </>
  );
}

interface BubbleProps {
  id: string;
  target: Element;
  placement: OverlayPlacement;
  children: ReactNode;
}

function Bubble({ id, target, placement, children }: BubbleProps) {
  const bubble = useRef<HTMLDivElement>(null);
  const { style } = useOverlayPosition(bubble, target, { placement, gap: 6, content: children });
  return (
    <div ref={bubble} id={id} role="tooltip" className="tq-tooltip" style={style}>
      {children}
    </div>
  );
}
