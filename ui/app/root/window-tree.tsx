import { EmptyState, Skin } from "@core";
import { MainTree } from "./main-tree";
import { TrayPopover } from "./tray-popover";
import type { WindowKind } from "./window-kind";

const ComingWidget = ({ children }: { children: string }) => (
  <Skin as="main">
    <EmptyState title="Not in this version yet">{children}</EmptyState>
  </Skin>
);

export function WindowTree({ kind }: { kind: WindowKind }) {
  switch (kind) {
    case "main":
      return <MainTree />;
    case "popover":
      return <TrayPopover />;
    case "n8n-chat-widget":
      return <ComingWidget>A chat beside your workflows in n8n.</ComingWidget>;
    case "loomcart-chat-widget":
      return <ComingWidget>A chat beside your shop in Loomcart.</ComingWidget>;
    case "skarvel-chat-widget":
      return <ComingWidget>A chat beside your work in Skarvel.</ComingWidget>;
  }
}
