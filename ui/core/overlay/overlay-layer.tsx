import {
  createContext,
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { mergeClassNames } from "../look/merge-class-names";
import { useKeptFocus } from "../panes/use-kept-focus";
import { useLatest } from "../use-latest";
import { isFront, type LayerKind, pushEscapeLayer } from "./escape-stack";
import { focusAgain, openers } from "./focus-again";
import { firstFocusableIn, wrappedTab } from "./focusable";
import { onPressBeside } from "./on-press-beside";
import { OverlayPortal } from "./overlay-portal";
import { getOverlayRoot } from "./overlay-root";
import { WrittenTexts } from "./written-texts";

interface LayerClose {
  close: (restoreFocus: boolean) => void;
}

const LayerCloseContext = createContext<LayerClose>({ close: () => {} });

/** Closes the layer that the component stands in. Outside a layer it does nothing. */
export const useLayerClose = () => useContext(LayerCloseContext);

export interface OverlayLayerProps {
  kind: LayerKind;
  onClose: (restoreFocus: boolean) => void;
  /** Something runs whose end has to be seen here: nothing closes the layer until then. */
  isHeld?: boolean;
  /** Asked where something in it would be lost for good. A press beside the dialog is hardly meant as its end. */
  mayClose?: (isMeant: boolean) => boolean;
  /** Gets the focus when the layer closes; else what had it before. */
  returnFocusTo?: HTMLElement | null;
  /** Presses on these elements do not count as outside, such as the button that opens the layer. */
  ignoreSelector?: string;
  /** Names a modal layer's dialog. */
  label?: string;
  role?: "dialog" | "alertdialog";
  /** For a modal layer's dialog, and for the scrim that holds it. */
  className?: string;
  scrimClassName?: string;
  children: ReactNode;
}

export function OverlayLayer(props: OverlayLayerProps) {
  const { kind, label, role = "dialog", className, scrimClassName, children } = props;
  const modal = kind === "modal";
  const content = useKeptFocus<HTMLDivElement>();
  const latest = useLatest(props);
  const [focusedBefore] = useState(() => document.activeElement);
  const madeInert = useRef<Element[]>([]);
  const [written] = useState(() => new WrittenTexts());
  const closed = useRef(false);

  const liftInert = useCallback(() => {
    for (const element of madeInert.current.splice(0)) element.removeAttribute("inert");
  }, []);

  const close = useCallback(
    (restoreFocus: boolean) => {
      // A save that ends after its dialog was given up must not take the focus from what the user does now.
      if (latest.current.isHeld || (closed.current && !content.current)) return;
      if (latest.current.mayClose?.(restoreFocus) === false) return;
      closed.current = true;
      if (restoreFocus) {
        liftInert();
        focusAgain(latest.current.returnFocusTo ?? focusedBefore);
      }
      latest.current.onClose(restoreFocus);
    },
    [focusedBefore, liftInert, content],
  );

  useLayoutEffect(() => {
    const dialog = content.current;
    if (!modal || !dialog) return;
    closed.current = false;
    openers.set(dialog, latest.current.returnFocusTo ?? focusedBefore);
    madeInert.current = makeRestInert(dialog);
    if (!dialog.contains(document.activeElement)) {
      const first = dialog.querySelector<HTMLElement>("[data-autofocus]") ?? firstFocusableIn(dialog) ?? dialog;
      first.focus();
    }
    return () => {
      const focused = document.activeElement;
      // A button that was switched off while its action ran has dropped the focus.
      const holdsFocus = focused === document.body || dialog.contains(focused);
      liftInert();
      // The screen took the dialog away by itself, after a save for one: the keyboard goes on where it was.
      if (!closed.current && holdsFocus) focusAgain(latest.current.returnFocusTo ?? focusedBefore);
    };
  }, [modal, focusedBefore, liftInert, content]);

  useEffect(() => pushEscapeLayer(kind, close), [kind, close]);

  useEffect(() => {
    if (modal) return;
    const leave = new AbortController();
    const { signal } = leave;
    const dismiss = () => close(false);
    // Nobody went elsewhere on the page, so the keyboard goes on where it was.
    const withdraw = () => close(content.current?.contains(document.activeElement) === true);
    const onPress = ({ target }: MouseEvent) => {
      const { ignoreSelector } = latest.current;
      const inside = target instanceof Node && content.current?.contains(target);
      const ignored = ignoreSelector && target instanceof Element && target.closest(ignoreSelector);
      if (!inside && !ignored && isFront(close)) dismiss();
    };
    window.addEventListener("mousedown", onPress, { capture: true, signal });
    window.addEventListener("resize", withdraw, { signal });
    window.addEventListener("blur", withdraw, { signal });
    return () => leave.abort();
  }, [modal, close, content]);

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    // Keys of another layer that was opened from this one come by here, too.
    const own = event.target instanceof Node && event.currentTarget.contains(event.target);
    if (event.key !== "Tab" || event.defaultPrevented || !own) return;
    const target = wrappedTab(event.currentTarget, event.shiftKey);
    if (!target) return;
    event.preventDefault();
    target.focus();
  };

  const layerClose = useMemo(() => ({ close }), [close]);
  return (
    <OverlayPortal>
      <LayerCloseContext value={layerClose}>
        {modal ? (
          // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same for the keyboard
          <div
            className={mergeClassNames("tq-layer-scrim", scrimClassName)}
            onMouseDown={onPressBeside((event) => {
              // A press beside the dialog is hardly meant to throw away what stands in it.
              if (!written.isAny(content.current)) close(false);
              // Nothing behind it was reached: the focus stays in a dialog that stays, and goes back from one that doesn't.
              event.preventDefault();
              if (!closed.current) return;
              liftInert();
              focusAgain(latest.current.returnFocusTo ?? focusedBefore);
            })}
          >
            {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useAriaPropsSupportedByRole: a dialog */}
            <div
              ref={content}
              className={mergeClassNames("tq-layer-dialog", className)}
              role={role}
              aria-modal="true"
              aria-label={label}
              tabIndex={-1}
              onKeyDown={onKeyDown}
              onInput={({ target }) => written.note(target)}
            >
              {children}
            </div>
          </div>
        ) : (
          // biome-ignore lint/a11y/noStaticElementInteractions: Tab stays in what is open
          <div ref={content} style={{ display: "contents" }} onKeyDown={onKeyDown}>
            {children}
          </div>
        )}
      </LayerCloseContext>
    </OverlayPortal>
  );
}

/** Everything on the page but the dialog's own wrapper; gives what it marked, so that only that is lifted again. */
function makeRestInert(dialog: HTMLElement): Element[] {
  const root = getOverlayRoot();
  const own = dialog.closest("[data-overlay-wrapper]");
  const rest = [...document.body.children, ...root.children].filter(
    (element) => element !== root && element !== own && !element.hasAttribute("inert"),
  );
  for (const element of rest) element.setAttribute("inert", "");
  return rest;
}
