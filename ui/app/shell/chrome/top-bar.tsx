/*
 * Lays out the bar across the top of the window: back and forward, search, the update card and the
 * account button. It keeps no navigation or search state; the arrows follow the nav prop, and the
 * search button calls openPalette, which only dispatches an event on the window. The account
 * menu's state lives in a small component of its own, mounted only while there is a user.
 */
import { Avatar, commandKeys, Icon, IconButton, Kbd, Tooltip, useMenuButton } from "@core";
import type { UserData } from "@shared/bridge";
import { ArrowLeft, ArrowRight, Search } from "lucide-react";
import { UpdateCard } from "../about/update-card";
import { type AccountActions, AccountMenu } from "./account-menu";
import { openPalette } from "./open-palette";

export interface TopBarProps {
  /**
   * The two flags only disable the buttons; the shortcuts named in the tooltips are not handled
   * here.
   */
  nav: { onBack: () => void; onForward: () => void; canBack: boolean; canForward: boolean };
  /**
   * With null the account button is left out and the rest of the bar stays.
   */
  user: Pick<UserData, "id" | "name" | "email"> | null;
  account: AccountActions;
}

export function TopBar({ nav, user, account }: TopBarProps) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the header of a whole page is its banner
    <header className="topbar" aria-label="Global bar">
      <span className="topbar-nav">
        <IconButton
          icon={ArrowLeft}
          label="Back"
          tooltip="Back (Alt+←)"
          tooltipPlacement="bottom-start"
          disabled={!nav.canBack}
          onClick={nav.onBack}
        />
        <IconButton
          icon={ArrowRight}
          label="Forward"
          tooltip="Forward (Alt+→)"
          tooltipPlacement="bottom-start"
          disabled={!nav.canForward}
          onClick={nav.onForward}
        />
      </span>
      <button type="button" className="topbar-search" aria-label="Search" onClick={openPalette}>
        <Icon icon={Search} />
        <span className="cut">Search Tamberlyn</span>
        <Kbd>{commandKeys("K")}</Kbd>
      </button>
      <UpdateCard />
      {user && <AccountButton user={user} actions={account} />}
    </header>
  );
}

/**
 * Takes a user that is never null, which the check in TopBar ensures. The avatar's id falls back
 * to the email when the user's id is empty.
 */
function AccountButton({ user, actions }: { user: NonNullable<TopBarProps["user"]>; actions: AccountActions }) {
  const { button, menu } = useMenuButton();
  return (
    <>
      <Tooltip label={`${user.name} — account`} placement="bottom-end">
        <button type="button" className="tq-tb-avatar" aria-label={`${user.name} — account, online`} {...button}>
          <Avatar id={user.id || user.email} name={user.name} online />
        </button>
      </Tooltip>
      {menu && <AccountMenu user={user} actions={actions} placement="bottom-end" {...menu} />}
    </>
  );
}
