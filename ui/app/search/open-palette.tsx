import { useAppRailItems, useProjectIndex, useUiMode } from "@core";
import { useCodeWorkspaceEnabled } from "../../channels";
import { projectPaletteEntries, useFolderBindings } from "../sidebar";
import { ClassicPalette } from "./classic-palette";
import { paletteItems } from "./palette-items";
import { SearchOverlay } from "./search-overlay";
import "./palette.css";

export function OpenPalette({ onClose }: { onClose: () => void }) {
  const isNewLook = useUiMode()[0] === "new";
  const apps = useAppRailItems();
  const { index } = useProjectIndex(isNewLook, null);
  const hasCode = useCodeWorkspaceEnabled();
  const { bindings } = useFolderBindings(isNewLook && hasCode, null);
  const projects = isNewLook ? projectPaletteEntries(index, bindings) : [];
  const items = paletteItems({ isNewLook, apps, projects });
  const Palette = isNewLook ? SearchOverlay : ClassicPalette;
  return <Palette items={items} onClose={onClose} />;
}
