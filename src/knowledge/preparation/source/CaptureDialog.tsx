import { KBModal } from "../../shared/KBModal";
import { usePreparationStore } from "../state/PreparationProvider";
import { MaterialCaptureForm } from "./MaterialCaptureForm";

export function CaptureDialog() {
  const store = usePreparationStore();
  return (
    <KBModal title="收集原始资料" onClose={store.closeCapture}>
      <MaterialCaptureForm onSaved={store.showCaptured} />
    </KBModal>
  );
}
