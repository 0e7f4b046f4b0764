import { downloadBlob } from "../../format";
import { ApiError, authorizedFetch } from "../request";
import { post } from "./calls";

export const dataExport = {
  async download() {
    const response = await authorizedFetch("/export");
    if (!response.ok) throw new ApiError(`HTTP ${response.status}`);
    downloadBlob(await response.blob(), "export.json");
  },
  previewImport: (data: object) => post("/import/preview", data),
  import: (data: object) => post("/import", data),
};
