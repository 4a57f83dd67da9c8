/*
 * Shows one picture in a modal dialog over the window, with ways to download it, open it elsewhere
 * and switch its size. The outer component decides whether there is anything to show, and the
 * inner one holds the state, which therefore lives only as long as one picture is open. Escape,
 * the close button and a press beside the picture all end in the caller's onClose, which has to
 * empty the address.
 */
import {
  Button,
  FocusTrapDialog,
  Icon,
  IconButton,
  LoadedImage,
  OverlayPortal,
  onPressBeside,
  shownText,
  showToast,
  useWrites,
} from "@core";
import { Download, ExternalLink, X } from "lucide-react";
import { type MouseEvent, useState } from "react";
import { SafeLink } from "../../agents";
import { saveFile } from "./save-file";
import "./image-lightbox.css";

export interface ImageLightboxProps {
  /** Nothing shows while it is empty. */
  url: string;
  fileName?: string;
  onClose: () => void;
}

/** A picture over the whole window. */
export function ImageLightbox(props: ImageLightboxProps) {
  // The address as key mounts a new dialog for another picture, so an enlarged view does not carry
  // over to it.
  return props.url ? <OpenLightbox key={props.url} {...props} /> : null;
}

const DOWNLOAD = "download";

/**
 * The picture itself sits in a button, so pressing it does not count as beside. The empty area of
 * the box around it does.
 */
const isBesidePicture = ({ target }: MouseEvent) =>
  target instanceof Element && !target.closest("a, button, .lightbox-name");

function OpenLightbox({ url, fileName: givenName, onClose }: ImageLightboxProps) {
  // Can be empty; the dialog, the picture and the saved file then each fall back to a name of
  // their own.
  const fileName = shownText(givenName);
  const [isLarge, setLarge] = useState(false);
  const { write, running } = useWrites();
  const download = async () => {
    const isSaved = await write(DOWNLOAD, () => saveFile(url, fileName || "image"));
    // The dialog stays open after a failure, so the button is still there for another try.
    if (!isSaved) showToast("Could not download the image. Try again.", { tone: "danger" });
  };
  return (
    <OverlayPortal>
      <FocusTrapDialog
        className="tq-layer-scrim lightbox"
        role="dialog"
        aria-modal="true"
        aria-label={fileName || "Image preview"}
        onEscapeKeyDown={onClose}
        onMouseDown={onPressBeside(onClose, isBesidePicture)}
      >
        <div className="lightbox-acts acts">
          <Button kind="quiet" icon={Download} busy={running(DOWNLOAD)} onClick={download}>
            Download
          </Button>
          <SafeLink className="btn quiet" href={url}>
            <Icon icon={ExternalLink} />
            Open in browser
          </SafeLink>
          <IconButton icon={X} label="Close" tooltip="Close (Esc)" onClick={onClose} />
        </div>
        <div className="lightbox-box scroll">
          <button
            type="button"
            className={isLarge ? "large" : undefined}
            aria-pressed={isLarge}
            onClick={() => setLarge((large) => !large)}
          >
            <LoadedImage src={url} alt={fileName || "attachment"} data-asked-for="" />
          </button>
        </div>
        {fileName && <div className="lightbox-name cut">{fileName}</div>}
      </FocusTrapDialog>
    </OverlayPortal>
  );
}
