import { classes } from "./classes";
import { LAYERS } from "./layers";
import { Modal, type ModalProps } from "./Modal";

interface DrawerProps extends ModalProps {
  side: "left" | "right";
}

/** A dialog of full height at one edge of the window. Its width is the caller's. */
export function Drawer({ side, layer = LAYERS.drawer, className, overlayClassName, ...rest }: DrawerProps) {
  return (
    <Modal
      {...rest}
      layer={layer}
      data-side={side}
      overlayClassName={classes(side === "right" && "justify-end", overlayClassName)}
      className={classes("kit-drawer", className)}
    />
  );
}
