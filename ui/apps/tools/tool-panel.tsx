/*
 * Draws the panel around an embedded tool: a bar with page tabs, retry and sign-in controls, and
 * an area that the host's own view covers. The area's ref goes to useEmbeddedTool, which mounts
 * the view over its bounds and hands back a status. That status picks what is drawn here: the
 * loading label, the banner for an empty page, or the failure text inside the area itself. The
 * settings pane opens beside the area and reports back through open or retry, depending on whether
 * the tool has to be mounted again.
 */
import {
  Banner,
  Button,
  bridge,
  EmptyState,
  focusSoon,
  IconButton,
  mergeClassNames,
  ScreenHead,
  Segmented,
  StateLabel,
  useKeptFocus,
} from "@core";
import { CircleAlert, CircleHelp, ExternalLink, KeyRound, RotateCw, Sparkle } from "lucide-react";
import { useRef, useState } from "react";
import { hasChat, useToolChat } from "../tool-chats/tool-chats";
import type { AppPanelProps } from "./app-panel";
import { ToolSettings } from "./tool-settings";
import { type EmbeddedSurface, toolAddress } from "./tool-views";
import { type EmbeddedTool, lastPageOf, useEmbeddedTool } from "./use-embedded-tool";
import "./tools.css";

export interface ToolPanelProps extends AppPanelProps {
  surface: EmbeddedSurface;
}

/**
 * Tool names are written for the middle of a sentence, so they need this where they begin one. An
 * empty text stays empty, as charAt(0) then gives "".
 */
const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** A tool from outside, signed in, inside the window. The host draws it over the area below the bar. */
export function ToolPanel({ surface, icon, children }: ToolPanelProps) {
  const { tool, title, name, pages } = surface;
  const area = useRef<HTMLDivElement>(null);
  const embedded = useEmbeddedTool(tool, area);
  // The tab starts at the page last opened through the bar, else at the first page listed. A tool
  // without pages gets "", which nothing reads, because the tabs are not drawn then.
  const [page, setPage] = useState(() => lastPageOf(tool) ?? pages?.[0]?.route ?? "");
  const [hasSettings, setSettings] = useState(false);
  const { status, retry } = embedded;
  const chat = useToolChat(tool, { isTaken: hasSettings, hasFailed: status === "failed" });
  const askAgent = () => {
    setSettings(false);
    // hasSettings is still the value of this render, whatever the line above has set. With the
    // settings open over a chat that is already shown, closing them is enough, and a toggle would
    // put that chat away. In the other cases the toggle opens or closes the chat.
    if (!hasSettings || !chat.isShown) chat.toggle();
  };
  const headTools = useRef<HTMLSpanElement>(null);
  const closeSettings = () => {
    setSettings(false);
    // The first button in the span is the Sign-in key that opens the pane. A button placed before
    // it would receive the focus instead.
    focusSoon(() => headTools.current?.querySelector("button"));
  };
  // What is pressed to try again goes with the words around it.
  const screen = useKeptFocus<HTMLElement>(() => headTools.current?.querySelector<HTMLElement>('[aria-label="Retry"]'));
  // The address is read at the press, so one saved a moment ago counts. It is the tool's base
  // address, not the page that the tabs have led to.
  const openOutside = () => void bridge()?.openExternalLink?.(toolAddress(tool), title);
  return (
    <main ref={screen} className="screen tool-panel">
      <ScreenHead icon={icon} title={title} fit>
        {pages && (
          <Segmented
            label={title}
            quiet
            options={pages.map(({ label, route }) => ({ value: route, label }))}
            value={page}
            onChange={(route) => {
              // The state only marks the tab; show() records the route for the next mount and has
              // the host load it.
              setPage(route);
              embedded.show(route);
            }}
          />
        )}
        <span className="grow" />
        {status === "loading" && <StateLabel busy>Loading…</StateLabel>}
        {hasChat(tool) && (
          <Button kind="quiet" small icon={Sparkle} aria-pressed={chat.isShown && !hasSettings} onClick={askAgent}>
            Ask AI
          </Button>
        )}
        {children}
        <span ref={headTools} className="head-tools">
          <IconButton
            icon={KeyRound}
            label="Sign-in"
            aria-pressed={hasSettings}
            onClick={() => setSettings(!hasSettings)}
          />
          <IconButton icon={RotateCw} label="Retry" onClick={retry} />
          <IconButton icon={ExternalLink} label="Open in browser" onClick={openOutside} />
        </span>
      </ScreenHead>
      <SignInBanner embedded={embedded} title={title} />
      {status === "empty" && (
        <Banner
          icon={CircleHelp}
          tone="waits"
          action={
            <>
              <Button small onClick={retry}>
                Retry
              </Button>
              <Button small kind="quiet" onClick={openOutside}>
                Open in browser
              </Button>
            </>
          }
        >
          {capital(name)} opened an empty page. Sign in in the frame, retry, or open it in the browser.
        </Banner>
      )}
      <div className="panes">
        <div ref={area} className={mergeClassNames("tool-place", status === "failed" && "failed")}>
          {status === "failed" && (
            <EmptyState
              icon={CircleAlert}
              role="alert"
              title={`${capital(name)} could not be loaded`}
              action={
                <span className="acts">
                  <Button onClick={retry}>Retry</Button>
                  <Button kind="quiet" onClick={openOutside}>
                    Open in browser
                  </Button>
                </span>
              }
            >
              {embedded.failure}
            </EmptyState>
          )}
        </div>
        {hasSettings && <ToolSettings tool={tool} onClose={closeSettings} onMoved={embedded.open} onSaved={retry} />}
      </div>
    </main>
  );
}

function SignInBanner({ embedded, title }: { embedded: EmbeddedTool; title: string }) {
  const { signInReason, status, retry } = embedded;
  // The test is for null and not for any falsy value, since a refused sign-in without a reason
  // arrives as "" and must still show the banner. After a failure the text in the area speaks
  // alone.
  if (signInReason === null || status === "failed") return null;
  if (signInReason === "untrusted-origin") {
    return <Banner tone="waits">This address is not approved for your sign-in. Sign in to it directly.</Banner>;
  }
  return (
    <Banner
      tone="waits"
      icon={KeyRound}
      title={signInReason}
      action={
        <Button small onClick={retry}>
          Sign in
        </Button>
      }
    >
      Your sign-in to {title} could not be renewed. Please sign in again.
    </Banner>
  );
}
