/*
 * Lets an administrator pick the model of a connection, from the provider's list or by typing an
 * ID. The select shows only while the reading holds models and manual entry is off; otherwise a
 * text input edits the same value, so switching between the two loses nothing. The chosen model
 * belongs to the parent and changes through onChange, while the list, the busy state and the
 * message come from the reading.
 */
import { RefreshCw } from "lucide-react";
import { Button, Field, Notice, Select, TextInput } from "@/core/ui";
import type { ModelReading } from "./useModelReading";

interface ModelFieldProps {
  model: string;
  reading: ModelReading;
  /**
   * Governs the refresh button alone: a model can still be chosen or typed while this is false.
   */
  canRead: boolean;
  onChange(model: string): void;
}

/**
 * A chosen model that the list lacks gets an option of its own, or the select could not show it:
 * with model "a" and models ["b", "c"], the options are the empty one, "a" with a remark, "b" and
 * "c". The button passes true to discoverModels, so that a missing address or key is answered with
 * a message.
 */
export function ModelField({ model, reading, canRead, onChange }: ModelFieldProps) {
  const { models, isManual, isReading, time, message } = reading;
  return (
    <div className="flex flex-col gap-2">
      <Field label="模型">
        {(ids) => (
          <div className="flex gap-2 max-sm:flex-col">
            {models.length > 0 && !isManual ? (
              <Select
                {...ids}
                className="min-w-0"
                value={model}
                onChange={({ target }) => onChange(target.value)}
              >
                <option value="">请选择模型</option>
                {model && !models.includes(model) && (
                  <option value={model}>{model}（当前配置，列表中未返回）</option>
                )}
                {models.map((id) => (
                  <option key={id}>{id}</option>
                ))}
              </Select>
            ) : (
              <TextInput
                {...ids}
                placeholder="读取模型列表，或输入官方模型 ID"
                value={model}
                onChange={({ target }) => onChange(target.value)}
              />
            )}
            <Button
              icon={<RefreshCw size={14} />}
              busy={isReading}
              disabled={!canRead}
              onClick={() => reading.discoverModels(true)}
            >
              {isReading ? "读取中…" : "自动配置 / 刷新模型"}
            </Button>
          </div>
        )}
      </Field>
      <p className="flex min-h-7 items-center justify-between gap-2 text-faint text-xs">
        {time ? `${models.length} 个模型 · 更新于 ${time}` : "打开已保存连接时自动读取，每 5 分钟刷新列表"}
        {models.length > 0 && (
          <Button kind="quiet" size="sm" onClick={reading.toggleManual}>
            {isManual ? "从列表选择" : "手动输入模型 ID"}
          </Button>
        )}
      </p>
      {message && <Notice tone="warning">{message}</Notice>}
      <p className="text-faint text-xs">
        模型列表来自开放平台。刷新保留已选模型；重新选择后保存才会应用。请使用支持对话和工具调用的模型。
      </p>
    </div>
  );
}
