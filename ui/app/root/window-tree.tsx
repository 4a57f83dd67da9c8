import { latePart, PageSpinner } from "@core";
import { APP_PAGES } from "../../apps";
import { MainTree } from "./main-tree";
import { TrayPopover } from "./tray-popover";
import type { WindowKind } from "./window-kind";

const N8nChatWidget = latePart(() => APP_PAGES.chats().then((module) => module.N8nChatWidget), <PageSpinner />);
const LoomcartChatWidget = latePart(
  () => APP_PAGES.chats().then((module) => module.LoomcartChatWidget),
  <PageSpinner />,
);
const SkarvelChatWidget = latePart(() => APP_PAGES.chats().then((module) => module.SkarvelChatWidget), <PageSpinner />);

export function WindowTree({ kind }: { kind: WindowKind }) {
  switch (kind) {
    case "main":
      return <MainTree />;
    case "popover":
      return <TrayPopover />;
    case "n8n-chat-widget":
      return <N8nChatWidget />;
    case "loomcart-chat-widget":
      return <LoomcartChatWidget />;
    case "skarvel-chat-widget":
      return <SkarvelChatWidget />;
  }
}
