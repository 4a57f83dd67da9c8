import type { EmbeddedViewState } from "../../shared/bridge";
import { BRIDGE_SUBSCRIPTIONS } from "../../shared/bridge-channels";
import { messageOf } from "../../shared/message-of";
import { toolAddresses } from "../../shared/tool-addresses";
import type { HandlerRegistry } from "../../shell";
import { sendToRenderer } from "../egress/egress";
import { isPackagedApp } from "../egress/engine-url";
import { answerPages } from "../ipc-handlers/answer-pages";
import { openExternalGuarded } from "../links/external-link-guard";
import { currentUser } from "../session/app-identity-broker";
import { isWebUrl } from "../store/app-settings";
import { getClawSeed, setClawSeed } from "../store/local-store";
import { type GetMainWindow, liveMainWindow, refuseOthers } from "../windows/main-window-rule";
import { registerViewTeardown } from "../windows/view-registry";
import { ChatPopup } from "./chat-popup";
import { loginStatus, loomcartTarget, refreshLoomcartLogin, storeLogin, storeSecret } from "./loomcart-login";
import { ensureN8nAuth } from "./n8n-auth";
import { LOOMCART_CSS, N8N_CSS, SKARVEL_CSS, WIKI_CSS } from "./re-skins";
import { hardenRemoteView, normalizeRemoteBase } from "./remote-view-policy";
import { forgetSkarvel, signInToSkarvel } from "./skarvel-sign-in";
import { type Tool, ToolView } from "./tool-view";
import { forgetWiki, opensInWiki, signInToWiki } from "./wiki-sign-in";

const STRANGER = { ok: false, error: "unauthorized sender" };
const openOutside = (url: string) => void openExternalGuarded(url);
const hardened = (base: string) => hardenRemoteView(new URL(base).origin, openOutside);
/** Any web address; what is none leaves the tool where it was. */
const webBase = (given: string, current: string) =>
  isWebUrl(given) && URL.canParse(given) ? given.replace(/\/+$/, "") : current;
const baseAndUser = (base: string, partition: string) => `${base} ${partition}`;

/** Registers the four tools that the client shows as views of their own. A sign-out ends them in this order. */
export function setupToolViews(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const tellOn =
    (member: "onSkarvelViewState" | "onLoomcartViewState" | "onWikiViewState") => (state: EmbeddedViewState) =>
      void sendToRenderer(liveMainWindow(getMainWindow), BRIDGE_SUBSCRIPTIONS[member], state);
  const start = (name: string, tool: Tool, end = () => {}) => {
    const view = new ToolView(tool, getMainWindow);
    registerViewTeardown(name, () => {
      end();
      view.end();
    });
    return view;
  };
  const refuse = refuseOthers(getMainWindow, STRANGER);
  const answer = answerPages(registry, refuse);
  /** Also to the chat beside the tool, which has a cross of its own. */
  const answerWith = (chat: ChatPopup) =>
    answerPages(registry, (event) =>
      chat.owns(event.page) && liveMainWindow(getMainWindow) ? undefined : refuse(event),
    );

  const usual = toolAddresses(!isPackagedApp());
  let issuedLogins = 0;
  const n8nChat = new ChatPopup("n8n", "Build with AI", getMainWindow);
  const n8n = start(
    "n8n",
    {
      label: "n8n",
      defaultBase: usual.n8n,
      css: N8N_CSS,
      readyScript: `document.body?.setAttribute("data-theme", "dark")`,
      readBase: normalizeRemoteBase,
      partition: (uid) => `persist:n8n:${uid}`,
      viewKey: baseAndUser,
      policy: hardened,
      // Read before n8n's own choice of colours, so that it first paints dark.
      target: (base, path) => `${base}${path}${path.includes("?") ? "&" : "?"}theme=dark`,
      defaultPath: "/",
      signsIn: "shown",
      async signIn(place) {
        const auth = await ensureN8nAuth(place);
        if (auth.ok && !auth.reused) issuedLogins++;
        return { sso: auth.ok, reason: auth.ok ? "ok" : auth.error, stamp: String(issuedLogins) };
      },
      keepsPage: true,
      reload: { signsIn: true, loadsTarget: false, tellsSignIn: false },
      forget() {},
    },
    () => n8nChat.end(),
  );
  answer("n8nViewMount", (_event, options) => n8n.mount(options));
  answer("n8nViewBounds", (_event, rect) => n8n.bounds(rect));
  answer("n8nViewHide", () => n8n.hide());
  // What the agent has built opens in the tool.
  answerWith(n8nChat)("n8nViewLoad", (_event, path) => n8n.show(path));
  answer("n8nViewReload", () => n8n.reload());
  answer("n8nChatShow", () => n8nChat.show());
  answerWith(n8nChat)("n8nChatHide", () => n8nChat.hide());

  const skarvelChat = new ChatPopup("skarvel", "Ask @claw", getMainWindow);
  const skarvel = start(
    "skarvel",
    {
      label: "Skarvel",
      defaultBase: usual.skarvel,
      css: SKARVEL_CSS,
      readyScript: `document.documentElement.setAttribute("data-theme-mode", "dark")`,
      readBase: normalizeRemoteBase,
      partition: (uid) => `persist:skarvel:${uid}`,
      viewKey: baseAndUser,
      policy: hardened,
      target: (base, path) => base + path,
      defaultPath: "/",
      signsIn: "first",
      signIn: signInToSkarvel,
      reload: { signsIn: true, loadsTarget: true, tellsSignIn: true },
      checkAfterMs: 1200,
      tell: tellOn("onSkarvelViewState"),
      hidden: () => skarvelChat.hide(),
      forget: forgetSkarvel,
    },
    () => skarvelChat.end(),
  );
  answer("skarvelViewMount", (_event, { route, ...place }) => skarvel.mount({ ...place, path: route }));
  answer("skarvelViewBounds", (_event, rect) => skarvel.bounds(rect));
  answer("skarvelViewHide", () => skarvel.hide());
  answer("skarvelViewLoad", (_event, route) => skarvel.show(route));
  answer("skarvelViewReload", () => skarvel.reload());
  answer("skarvelChatShow", () => skarvelChat.show());
  answerWith(skarvelChat)("skarvelChatHide", () => skarvelChat.hide());
  answer("skarvelSetSeed", (_event, token) => {
    try {
      setClawSeed(currentUser()?.id, token.trim());
      return { ok: true };
    } catch (error) {
      return { ok: false, error: messageOf(error) };
    }
  });
  answerPages(registry, refuseOthers(getMainWindow, ""))("skarvelGetSeed", () => getClawSeed(currentUser()?.id));

  /** One for each time that the tool is opened, so that a wrong password is not tried for ever. */
  let maySignInAgain = true;
  const loomcartChat = new ChatPopup("loomcart", "Ask @loomcart", getMainWindow);
  const loomcart = start(
    "loomcart",
    {
      label: "Loomcart",
      defaultBase: usual.loomcart,
      css: LOOMCART_CSS,
      readBase: webBase,
      partition: () => "persist:loomcart",
      viewKey: (base) => new URL(base).origin,
      policy: hardened,
      target: loomcartTarget,
      defaultPath: "/loomcart",
      signsIn: "before-load",
      async signIn(place) {
        const outcome = await refreshLoomcartLogin(place);
        return { sso: outcome.ok, reason: outcome.ok ? "ok" : outcome.reason, stamp: "" };
      },
      reload: { signsIn: false, loadsTarget: false, tellsSignIn: false },
      checkAfterMs: 1000,
      tell: tellOn("onLoomcartViewState"),
      navigated(url) {
        if (!/\/login(?=[?#]|$)/.test(url) || !maySignInAgain || !loginStatus(loomcart.address()).hasLogin) return;
        maySignInAgain = false;
        void loomcart.signInAgain(refreshLoomcartLogin);
      },
      hidden: () => loomcartChat.hide(),
      forget() {},
    },
    () => {
      loomcartChat.end();
      maySignInAgain = true;
    },
  );
  answer("loomcartViewMount", (_event, { secret, route, ...place }) => {
    try {
      if (secret !== undefined) storeSecret(secret);
    } catch (error) {
      return { ok: false, error: messageOf(error) };
    }
    maySignInAgain = true;
    return loomcart.mount({ ...place, path: route });
  });
  answer("loomcartViewBounds", (_event, rect) => loomcart.bounds(rect));
  answer("loomcartViewHide", () => loomcart.hide());
  answer("loomcartViewLoad", (_event, route) => loomcart.show(route));
  answer("loomcartViewReload", () => loomcart.reload());
  answer("loomcartChatShow", () => loomcartChat.show());
  answerWith(loomcartChat)("loomcartChatHide", () => loomcartChat.hide());
  answer("loomcartSetLogin", (_event, login) => {
    try {
      const hasLogin = storeLogin(login);
      if (hasLogin) maySignInAgain = true;
      return { ok: true, hasLogin };
    } catch (error) {
      return { ok: false, error: messageOf(error) };
    }
  });
  answerPages(registry, refuseOthers(getMainWindow, { hasLogin: false, hasSecret: false }))("loomcartLoginStatus", () =>
    loginStatus(loomcart.address()),
  );

  const wiki = start("wiki", {
    label: "Wiki",
    defaultBase: usual.wiki,
    css: WIKI_CSS,
    readBase: webBase,
    partition: (uid) => `persist:wiki:${uid}`,
    viewKey: (_base, partition) => partition,
    // Its sign-in leads through the engine and other services.
    policy: (_base, openWindow) => ({
      allowNavigation: () => true,
      onPopup(url) {
        if (opensInWiki(url, wiki.address())) openWindow(url);
        else if (isWebUrl(url)) openOutside(url);
      },
      allowPermission: () => false,
    }),
    target: (base, path) => base + path,
    defaultPath: "/",
    signsIn: "first",
    signIn: signInToWiki,
    reload: { signsIn: true, loadsTarget: false, tellsSignIn: true },
    checkAfterMs: 1000,
    tell: tellOn("onWikiViewState"),
    forget: forgetWiki,
  });
  answer("wikiViewMount", (_event, { route, ...place }) => wiki.mount({ ...place, path: route }));
  answer("wikiViewBounds", (_event, rect) => wiki.bounds(rect));
  answer("wikiViewHide", () => wiki.hide());
  answer("wikiViewLoad", (_event, route) => wiki.show(route));
  answer("wikiViewReload", () => wiki.reload());
}
