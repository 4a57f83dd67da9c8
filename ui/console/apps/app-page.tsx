import { agentChat, latePart, openPlace } from "@core";
import { useParams } from "react-router";
import { APP_PAGES } from "../../apps";

const AppSurfacePage = latePart(() => APP_PAGES.surface().then((module) => module.AppSurfacePage));

/** An installed app's own screen, where administrators have it. */
export function AppPage() {
  const { appId = "" } = useParams();
  return <AppSurfacePage appId={appId} onOpenChat={(slug) => slug && openPlace(agentChat(slug))} />;
}
