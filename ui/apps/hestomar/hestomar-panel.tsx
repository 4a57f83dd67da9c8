import { ScreenHead, Segmented } from "@core";
import { type ReactNode, useState } from "react";
import type { AppPanelProps } from "../tools/app-panel";
import { ConnectionPage, ConnectionState } from "./connection-page";
import { ProfilesPage } from "./profiles-page";
import { ProxiesPage } from "./proxies-page";
import "./hestomar.css";

const PAGES = {
  connection: { label: "Connection", Page: ConnectionPage },
  profiles: { label: "Profiles", Page: ProfilesPage },
  proxies: { label: "Proxies", Page: ProxiesPage },
} as const;
type Page = keyof typeof PAGES;
const isPage = (value: string): value is Page => value in PAGES;

/** The browser profiles on this computer, and the way by which agents reach them. */
export function HestomarPanel({ icon, children }: AppPanelProps): ReactNode {
  const [page, setPage] = useState<Page>("connection");
  const { Page } = PAGES[page];
  return (
    <main className="screen hestomar">
      <ScreenHead icon={icon} title="Hestomar" fit>
        <span className="meta mono hestomar-address">127.0.0.1:3456</span>
        <Segmented
          label="Hestomar"
          quiet
          options={Object.entries(PAGES).map(([value, { label }]) => ({ value, label }))}
          value={page}
          onChange={(next) => isPage(next) && setPage(next)}
        />
        <span className="grow" />
        <ConnectionState />
        {children}
      </ScreenHead>
      <Page />
    </main>
  );
}
