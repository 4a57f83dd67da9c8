import { bridge } from "@core";
import { useEffect } from "react";

/** What the host draws over the page for each embedded app, by the app's id. */
const EMBEDDED_VIEWS = {
  "dev.tamberlyn.skarvel": ["skarvelViewHide", "skarvelChatHide"],
  "dev.tamberlyn.n8n": ["n8nViewHide", "n8nChatHide"],
  "dev.tamberlyn.loomcart": ["loomcartViewHide", "loomcartChatHide"],
  "dev.tamberlyn.wiki": ["wikiViewHide"],
} as const;

/** Takes away the embedded apps that are not on screen. `place` names what is. */
export function useEmbeddedViews(shownAppId: string | null, place: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of place may have left a view behind
  useEffect(() => {
    const qor = bridge();
    for (const [appId, members] of Object.entries(EMBEDDED_VIEWS)) {
      if (appId !== shownAppId) for (const member of members) qor?.[member]?.().catch(() => undefined);
    }
  }, [shownAppId, place]);
}
