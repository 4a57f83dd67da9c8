/*
 * Ties the addresses of the main window to their screens and hands the list to the router. Most
 * screens come through latePart, with a function that imports their code and a spinner to show
 * meanwhile. The console's routes are derived from its own records and share one frame. All of
 * these are built once, as the module loads, and AppRoutes only matches them against the current
 * address.
 */
import { IS_DEVELOPMENT, LoginGate, latePart, PageSpinner, SkinnedHost } from "@core";
import { Navigate, type RouteObject, useParams, useRoutes } from "react-router";
import { OssenView } from "../../agents";
import { APP_PAGES } from "../../apps";
import { CONSOLE_PAGES, type ConsoleRecord } from "../../console";
import { PERSONAL_PAGES } from "../../personal";
import { WORK_PAGES } from "../../work";
import { ChatSlugRedirect } from "./chat-slug-redirect";
import { ComingScreen } from "./coming-screen";
import { UnknownAddress } from "./unknown-address";

/** The screen that nearly everybody sees first. With the part that the new look begins with, it is drawn in one go. */
export const ChatPage = latePart(
  async () => {
    // Both imports run side by side, so the wait is that of the slower one. A failure of OssenView
    // is swallowed here, because the chat can open without it; a failure of the chat page itself
    // is passed on.
    const [{ ChatPage }] = await Promise.all([import("../shell/chat-page"), OssenView.fetch().catch(() => undefined)]);
    return ChatPage;
  },
  <PageSpinner />,
);
const ConsoleFrame = latePart(() => import("./console-frame").then((module) => module.ConsoleFrame), <PageSpinner />);

const LaterHost = latePart(() => PERSONAL_PAGES.later().then((module) => module.LaterHost), <PageSpinner />);
/**
 * The two directories come from the same loader, and each takes its own export from it.
 */
const ChannelDirectoryHost = latePart(
  () => PERSONAL_PAGES.directory().then((module) => module.ChannelDirectoryHost),
  <PageSpinner />,
);
const PeopleDirectoryHost = latePart(
  () => PERSONAL_PAGES.directory().then((module) => module.PeopleDirectoryHost),
  <PageSpinner />,
);
const ScheduledHost = latePart(() => WORK_PAGES.scheduled().then((module) => module.ScheduledHost), <PageSpinner />);
const LibraryHost = latePart(() => APP_PAGES.library().then((module) => module.LibraryHost), <PageSpinner />);
const AppBuilderHost = latePart(() => APP_PAGES.builder().then((module) => module.AppBuilderHost), <PageSpinner />);
const RunHost = latePart(() => WORK_PAGES.runs().then((module) => module.RunHost), <PageSpinner />);
const FilesHost = latePart(() => PERSONAL_PAGES.files().then((module) => module.FilesHost), <PageSpinner />);

/**
 * With replace, the old address leaves no entry in the history. Otherwise Back would return to it
 * and be sent forward again.
 */
const redirect = (path: string, to: string): RouteObject => ({ path, element: <Navigate to={to} replace /> });

const MissionsPage = latePart(() => WORK_PAGES.missions().then((module) => module.MissionsPage), <PageSpinner />);

/**
 * Serves both /missions and /missions/:id. On the first there is no id, so missionId is undefined.
 */
function MissionsHost() {
  const { id } = useParams();
  return (
    <SkinnedHost name="missions-host">
      <MissionsPage missionId={id} />
    </SkinnedHost>
  );
}

/**
 * Gives a list of one route or none, which flatMap joins into one flat list. A page marked as
 * coming gets a placeholder with its title, and any other gets its real screen.
 */
function consoleRoutes(page: ConsoleRecord): RouteObject[] {
  const { path, title } = page;
  if ("isOutside" in page) return [];
  if ("coming" in page)
    return [
      {
        path,
        element: (
          <ComingScreen title={title} inActivity={page.inActivity}>
            {page.coming}
          </ComingScreen>
        ),
      },
    ];
  // This must stay outside of rendering. A component made anew on each render would be a new type
  // to React, which would drop the screen and its state every time.
  const Page = latePart(page.load, <PageSpinner />);
  return [{ path, element: <Page /> }];
}

/** Only administrators get here. The frame, and with it the gate, stays while they move from screen to screen. */
const CONSOLE_ROUTES = CONSOLE_PAGES.flatMap(({ pages }) => pages.flatMap(consoleRoutes));

/**
 * A function, so that the late part is only made where the list below calls it, which is in
 * development.
 */
function piecesRoute(): RouteObject {
  const PiecesPage = latePart(() => import("../../core/look/pieces-page").then((module) => module.PiecesPage));
  return { path: "/pieces", element: <PiecesPage /> };
}

/** Every address of the main window. A more exact path wins, whatever the order. */
export const APP_ROUTES: RouteObject[] = [
  redirect("/", "/chat"),
  { element: <ConsoleFrame />, children: CONSOLE_ROUTES },
  { path: "/apps/build", element: <AppBuilderHost /> },
  { path: "/library", element: <LibraryHost /> },
  redirect("/console/marketplace", "/library?view=store"),
  redirect("/console/marketplace/agent-plugins", "/library?kind=plugin&source=agent-mcp-tools"),
  { path: "/later", element: <LaterHost /> },
  { path: "/scheduled", element: <ScheduledHost /> },
  { path: "/directory/channels", element: <ChannelDirectoryHost /> },
  { path: "/directory/people", element: <PeopleDirectoryHost /> },
  { path: "/files", element: <FilesHost /> },
  { path: "/missions", element: <MissionsHost /> },
  { path: "/missions/:id", element: <MissionsHost /> },
  { path: "/runs/:traceId", element: <RunHost /> },
  {
    path: "/chat",
    element: (
      <LoginGate>
        <ChatPage />
      </LoginGate>
    ),
  },
  { path: "/chat/:slug", element: <ChatSlugRedirect /> },
  ...(IS_DEVELOPMENT ? [piecesRoute()] : []),
  { path: "*", element: <UnknownAddress /> },
];

/**
 * Must be drawn inside a router, as useRoutes reads the current address from it.
 */
export const AppRoutes = () => useRoutes(APP_ROUTES);
