import type { ConnectionEvent } from "@shared/bridge";
import { bridge } from "./bridge";

type News = Partial<ConnectionEvent>;

/** Each says whether the news is for it. */
const screens = new Set<(news: News) => boolean>();
let otherwise: ((news: News) => void) | null = null;
let stop: (() => void) | undefined;

function deliver(news: News): void {
  const isClaimed = [...screens].map((hear) => hear(news)).includes(true);
  if (!isClaimed) otherwise?.(news);
}

function listenWhileWanted(): void {
  if (screens.size > 0 || otherwise) {
    stop ??= bridge()?.onConnectionsEvent?.(deliver);
  } else {
    stop?.();
    stop = undefined;
  }
}

/** Hears what becomes of accounts that are being connected. `hear` answers whether its screen shows it. */
export function onConnectionEvent(hear: (news: News) => boolean): () => void {
  screens.add(hear);
  listenWhileWanted();
  return () => {
    screens.delete(hear);
    listenWhileWanted();
  };
}

const PROVIDER = /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/;

/** What no screen shows leads to the list of connections. */
export function routeConnectionsEvents(navigate: (route: string) => void): () => void {
  otherwise = ({ provider }) => {
    const which = provider && PROVIDER.test(provider) ? `&provider=${encodeURIComponent(provider)}` : "";
    navigate(`/library?view=connections${which}`);
  };
  listenWhileWanted();
  return () => {
    otherwise = null;
    listenWhileWanted();
  };
}
