/*
 * Draws a leased cloud browser with its controls and turns the user's mouse, wheel and keys into
 * messages for it. The pane renders the state it is given and asks the watch for changes; the one
 * piece of state it keeps itself is whether the view is collapsed. Input handlers are attached
 * just while hasControl holds, and what they build goes through the watch's send. Focus is moved
 * by hand: to the canvas when control that was asked for arrives, to the action buttons on F6, and
 * to the approval once the button that led to it is gone.
 */
import {
  Banner,
  Button,
  Icon,
  IconButton,
  StateLabel,
  stripControlChars,
  takeLostFocus,
  useKeptFocus,
  useNow,
} from "@core";
import { ChevronDown, ChevronUp, Globe } from "lucide-react";
import { type RefObject, useEffect, useId, useRef, useState } from "react";
import { ApprovalContainer } from "../approvals";
import { keyInput, mouseInput, PICTURE, wheelInput } from "./cloud-input";
import type { ComputerLease } from "./lease";
import { controlLabel, sitesText, timeLeftText } from "./lease-words";
import { type CloudBrowserState, type CloudBrowserWatch, hasControl } from "./watch-cloud-browser";
import "./cloud-browser.css";

export interface CloudBrowserPaneProps {
  state: CloudBrowserState;
  lease: ComputerLease;
  watch: CloudBrowserWatch;
  canvas: RefObject<HTMLCanvasElement | null>;
}

/** Whoever has asked for control goes on in the browser once they have it, unless they are at something else by then. */
function useAskedControl(state: CloudBrowserState, { canvas }: Pick<CloudBrowserPaneProps, "canvas">): void {
  const isSteered = hasControl(state);
  // Remembers the wish after the approval has left the state, so control may arrive later than the
  // answer. A ref does, as nothing drawn depends on it.
  const hasAsked = useRef(false);
  useEffect(() => {
    if (state.approval) hasAsked.current = true;
  }, [state.approval]);
  useEffect(() => {
    // Control that comes without an approval seen here, such as when the pane opens on a browser
    // already steered by the user, leaves the focus where it is.
    if (!isSteered || !hasAsked.current) return;
    // Cleared before the focus check, so that one wish moves the focus once at most, even if the
    // user turns out to be busy elsewhere.
    hasAsked.current = false;
    const { activeElement: last, body } = document;
    // An answer leads to the message box.
    const isIdle = last === body || (last instanceof HTMLTextAreaElement && last.value === "");
    // Focus inside the pane, such as on the approval, may move too. A text area with a draft in it
    // keeps the keyboard.
    if (isIdle || last?.closest(".cloud")) canvas.current?.focus({ preventScroll: true });
  }, [isSteered, canvas]);
}

/** What the browser shows, who steers it, and the ways to change that. */
export function CloudBrowserPane({ state, lease, watch, canvas }: CloudBrowserPaneProps) {
  const { approval, busy, note, connected } = state;
  // Collapsing hides the body but keeps the canvas mounted, so the painter still finds it and the
  // current picture is there when the view is shown again.
  const [collapsed, setCollapsed] = useState(false);
  const bodyId = useId();
  // F6 goes to the first button in here, which is "Hand back" while the lease is under human
  // control.
  const buttons = useRef<HTMLDivElement>(null);
  useAskedControl(state, { canvas });
  // What was asked for with the button that has just gone.
  const section = useKeptFocus<HTMLElement>((around) => around.at(-1)?.querySelector<HTMLElement>(".approval"));
  const control = controlLabel(state);
  const isHuman = lease.control === "human";
  // Tells whether a different action is running. While busy is "stop", others("control") is true
  // and disables that button, but others("stop") is false, so Stop shows its own progress instead.
  const others = (own: typeof busy) => busy !== null && busy !== own;
  return (
    <section ref={section} className="cloud" aria-label="Cloud browser" data-control={lease.control}>
      <span className="gut">
        <Icon icon={Globe} />
      </span>
      <div className="cloud-body" id={bodyId} hidden={collapsed}>
        <LivePicture
          canvas={canvas}
          isSteered={hasControl(state)}
          send={watch.send}
          onLeave={() => buttons.current?.querySelector("button")?.focus()}
        />
        {!connected && (
          <p className="cloud-wait" role="status">
            Connecting to the live view...
          </p>
        )}
      </div>
      <div className="cloud-side">
        <header className="cloud-head">
          <h2 className="strong">Cloud browser</h2>
          <StateLabel tone={control.tone} data-kind={control.kind}>
            {control.text}
          </StateLabel>
          <TimeLeft expiresAt={lease.expiresAt} />
          <IconButton
            icon={collapsed ? ChevronDown : ChevronUp}
            label={collapsed ? "Show cloud browser view" : "Hide cloud browser view"}
            tooltip={collapsed ? "Show view" : "Hide view"}
            aria-expanded={!collapsed}
            aria-controls={bodyId}
            onClick={() => setCollapsed(!collapsed)}
          />
        </header>
        {!collapsed && <p className="cloud-sites">{stripControlChars(sitesText(lease.egressAllow))}</p>}
        <div className="acts" ref={buttons}>
          {isHuman && (
            <Button kind="primary" busy={busy === "back"} disabled={others("back")} onClick={watch.handBack}>
              Hand back
            </Button>
          )}
          {!isHuman && lease.takeControlAvailable && !approval && (
            <Button busy={busy === "control"} disabled={others("control")} onClick={watch.takeControl}>
              Take control
            </Button>
          )}
          <Button
            busy={busy === "stop"}
            disabled={others("stop")}
            // It moves to where "Take control" was: the second half of a double click there is no wish to stop.
            onClick={({ detail }) => detail < 2 && void watch.stop()}
          >
            Stop
          </Button>
        </div>
        {note && (
          <p className="cloud-note tone-attention" role="status">
            {stripControlChars(note)}
          </p>
        )}
        {approval && (
          <ApprovalContainer
            key={approval.approvalId}
            approvalId={approval.approvalId}
            toolName={approval.toolName}
            message={approval.message}
            argsPreview={approval.argsPreview}
            onBehalfOf={approval.onBehalfOf}
            agentName="Cloud browser"
            scopeLabel="built-in tool"
            actionLocation="external"
            onResolved={({ status }) => watch.decided(status === "approved")}
          />
        )}
      </div>
    </section>
  );
}

/**
 * A component of its own, so that renders caused by the clock stay within this text and do not
 * reach the whole pane.
 */
const TimeLeft = ({ expiresAt }: { expiresAt: string }) => (
  <span className="meta grow">{timeLeftText(expiresAt, useNow(1000))}</span>
);

interface LivePictureProps extends Pick<CloudBrowserPaneProps, "canvas"> {
  /** The user's clicks and keys go there. */
  isSteered: boolean;
  send: CloudBrowserWatch["send"];
  /** The keyboard wants to leave: every other key belongs to the browser. */
  onLeave: () => void;
}

function LivePicture({ canvas, isSteered, send, onLeave }: LivePictureProps) {
  useEffect(() => {
    const element = canvas.current;
    // Without control no listener is added, and the wheel scrolls the page as usual.
    if (!element || !isSteered) return;
    // React listens in a way that cannot keep the page from scrolling as well.
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      // The box is measured at the time of the event, because scrolling or a new layout moves the
      // canvas without running this effect again.
      send(wheelInput(element.getBoundingClientRect(), event));
    };
    element.addEventListener("wheel", turn, { passive: false });
    return () => element.removeEventListener("wheel", turn);
  }, [canvas, isSteered, send]);

  // Makes the handler for one kind of event. A press also takes the focus, so that keys typed next
  // go to the browser; preventScroll keeps the page from jumping to the canvas.
  const mouse = (type: "mousePressed" | "mouseReleased") => (event: React.MouseEvent<HTMLCanvasElement>) => {
    if (type === "mousePressed") event.currentTarget.focus({ preventScroll: true });
    send(mouseInput(type, event.currentTarget.getBoundingClientRect(), event));
  };
  const key = (type: "keyDown" | "keyUp") => (event: React.KeyboardEvent) => {
    // Holds back what the page would do with the key, Tab included, and keeps handlers further up
    // from acting on it. That is why the keyboard needs F6 as a way out.
    event.preventDefault();
    event.stopPropagation();
    // Neither the press nor the release of F6 is sent; the press alone calls onLeave.
    if (event.key !== "F6") send(keyInput(type, event));
    else if (type === "keyDown") onLeave();
  };
  // False while the user does not steer. Spreading false adds no props, so the canvas then has
  // none of these handlers.
  const steering = isSteered && {
    onMouseDown: mouse("mousePressed"),
    onMouseUp: mouse("mouseReleased"),
    onKeyDown: key("keyDown"),
    onKeyUp: key("keyUp"),
  };
  return (
    <canvas
      ref={canvas}
      className="cloud-view"
      width={PICTURE.width}
      height={PICTURE.height}
      role="img"
      tabIndex={isSteered ? 0 : -1}
      aria-label={isSteered ? "Cloud browser, you have control" : "Cloud browser live view, read-only"}
      aria-keyshortcuts={isSteered ? "F6" : undefined}
      title={isSteered ? "F6 leaves the browser" : undefined}
      {...steering}
    />
  );
}

/** Says how the last browser ended. */
export const CloudBrowserEnded = ({ text, onDismiss }: { text: string; onDismiss: () => void }) => (
  <section aria-label="Cloud browser" ref={takeLostFocus} tabIndex={-1} className="cloud-ended">
    <Banner icon={Globe} onDismiss={onDismiss}>
      {text}
    </Banner>
  </section>
);
