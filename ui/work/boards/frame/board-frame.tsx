import { Banner, IconButton, mergeClassNames, ScreenHead, takeLostFocus, useKeptFocus } from "@core";
import { type LucideIcon, Plug, RefreshCw } from "lucide-react";
import { type ReactNode, useState } from "react";
import { CrewlineConnectForm } from "./crewline-connect-form";
import type { BoardPage } from "./use-board-page";
import { CrewlineWorkspace, CrewlineWorkspaceBanner } from "./workspace-banner";
import "./board-frame.css";

export interface BoardFrameProps {
  page: BoardPage;
  icon: LucideIcon;
  title: string;
  /** Beside the title: what is chosen, or how much there is. */
  topic?: ReactNode;
  /** How the page is shown. */
  view?: ReactNode;
  /** The page's next step. */
  next?: ReactNode;
  /** Says for which workspace the service answers. */
  hasWorkspace?: boolean;
  isLoading: boolean;
  onRefresh: () => void;
  /** Why the last change failed. */
  error?: string | null;
  children: ReactNode;
}

/** A page of the task boards: its head, and the way to the service in its place while there is none. */
export function BoardFrame(props: BoardFrameProps) {
  const { page, icon, title, topic, view, next, hasWorkspace, isLoading, onRefresh, error, children } = props;
  const region = useKeptFocus<HTMLElement>();
  const [isBack, setBack] = useState(false);
  if (!page.isConnected) {
    const goBack = () => {
      setBack(true);
      page.setConnected(true);
    };
    return <CrewlineConnectForm onConnected={goBack} />;
  }
  return (
    <section ref={region} className="screen board-page" aria-label={title}>
      <ScreenHead icon={icon} title={title} fit>
        {topic}
        <span className="grow cut">{hasWorkspace && <CrewlineWorkspace />}</span>
        {view}
        <span className="head-tools">
          <IconButton
            icon={RefreshCw}
            label="Refresh"
            className={mergeClassNames("board-refresh", isLoading && "turning")}
            onClick={onRefresh}
          />
          <IconButton
            ref={isBack ? takeLostFocus : undefined}
            icon={Plug}
            label="Reconfigure connection"
            onClick={() => page.setConnected(false)}
          />
        </span>
        {next}
      </ScreenHead>
      {hasWorkspace && <CrewlineWorkspaceBanner warning={page.warning} />}
      {error && <Banner tone="danger">{error}</Banner>}
      {children}
    </section>
  );
}
