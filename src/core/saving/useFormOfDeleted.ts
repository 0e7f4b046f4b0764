import { useEffect, useEffectEvent } from "react";
import { ApiError, fresh } from "../api";
import { useAuth } from "../session";
import { useToast } from "../ui";
import { recordsLeft } from "./createKeptForm";

/**
 * Opens the form of a record that was deleted elsewhere, if an ended page has left text in it: no list leads there any
 * more. For forms with `keepsRecord`, whose place is the `kind` with the record's id.
 */
export function useFormOfDeleted<Entity extends { id: number }>(
  kind: string,
  read: (id: number, record: Entity) => Promise<unknown>,
  isEditing: boolean,
  open: (record: Entity) => void,
) {
  const userId = useAuth().user?.id;
  const toast = useToast();
  const openLeft = useEffectEvent((record: Entity) => {
    // Somebody has begun another one.
    if (isEditing) return;
    open(record);
    toast.info("记录已删除，没保存的内容还在这里");
  });
  const isDeleted = useEffectEvent((record: Entity) =>
    fresh(() => read(record.id, record)).then(
      () => false,
      (error) => error instanceof ApiError && error.status === 404,
    ),
  );
  useEffect(() => {
    let isWanted = true;
    async function look() {
      for (const record of (await recordsLeft<Entity>(userId, `${kind}:`)).values())
        if (await isDeleted(record)) return isWanted && openLeft(record);
    }
    void look();
    return () => {
      isWanted = false;
    };
  }, [userId, kind]);
}
