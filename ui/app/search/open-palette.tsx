import { useAppRailItems, useProjectIndex, useUiMode } from "@core";
import { useNavigate } from "react-router";
import { useCodeWorkspaceEnabled } from "../../channels";
import { projectPaletteEntries, useFolderBindings } from "../sidebar";
import { ClassicPalette } from "./classic-palette";
import { paletteItems } from "./palette-items";
import { SearchOverlay } from "./search-overlay";
import "./palette.css";

export function OpenPalette({ onClose }: { onClose: () => void }) {
  const isNewLook = useUiMode()[0] === "new";
  const apps = useAppRailItems();
  const navigate = useNavigate();
  const { index } = useProjectIndex(isNewLook, null);
  const hasCode = useCodeWorkspaceEnabled();
  const { bindings } = useFolderBindings(isNewLook && hasCode, null);
  const projects = isNewLook ? projectPaletteEntries(index, bindings) : [];
  const go = (path: string) => void navigate(path);
  const items = paletteItems({ navigate: go, isNewLook, apps, projects });
  const Palette = isNewLook ? SearchOverlay : ClassicPalette;
  return <Palette items={items} onClose={onClose} />;
}
