import { useEffect } from "react";
import { useSearchParams } from "react-router";
import { ConnectorServiceHub } from "./ConnectorServiceHub";
import { ConnectorPermissionsEditor } from "./permissions/ConnectorPermissionsEditor";

export default function ConnectorHub({ onPermissionsChanged }: { onPermissionsChanged?(): unknown }) {
  const [query, setQuery] = useSearchParams();
  useEffect(() => {
    if (!query.has("view")) return;
    setQuery(
      [...query].filter(([key]) => key !== "view"),
      { replace: true },
    );
  }, [query, setQuery]);

  return (
    <div className="space-y-4">
      <p className="text-muted">配置服务连接，按需授权 AI 使用。</p>
      <section aria-label="服务连接">
        <ConnectorServiceHub />
      </section>
      <ConnectorPermissionsEditor
        isShown={!query.get("service")}
        onPermissionsChanged={onPermissionsChanged}
      />
    </div>
  );
}
