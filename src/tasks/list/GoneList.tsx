import { ListX } from "lucide-react";
import { Link } from "react-router";
import { buttonLook, EmptyState } from "@/core/ui";

/** Where a link to a deleted list ends. */
export const GoneList = () => (
  <EmptyState
    icon={<ListX size={28} strokeWidth={1.5} />}
    title="清单不存在或已被删除"
    action={
      <Link to="/todos?view=all" className={buttonLook()}>
        查看全部任务
      </Link>
    }
  >
    删除清单时，其中的任务会移到收集箱。
  </EmptyState>
);
