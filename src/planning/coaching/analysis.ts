import type { AnalysisEndpoint, ComparisonQuery, ProgressionQuery, WorkoutQuery } from '../../api/endpoints/analysis'
import type { PlannedActivityRow } from '../../db/tables/planning'
import { readRecord } from '../../domain/web-records/fields'
import type { PlannedActivityStatus } from '../../enums/planning'
import type { AppDbContext } from '../context'
import type { CalendarWriter } from '../scheduling/calendar-writer'
import { plannedActivityFields } from '../web-records'

/** Data that only administrators see: how the web service expects workouts to go, and how it has rated rides. */
export class AnalysisService {
  constructor(
    private readonly endpoint: AnalysisEndpoint,
    private readonly db: Pick<AppDbContext, 'plannedActivities'>,
    private readonly writer: Pick<CalendarWriter, 'write'>,
  ) {}

  getProgressionPrediction = (query: ProgressionQuery) => this.endpoint.getProgressionPrediction(query)
  getWorkoutPrediction = (query: WorkoutQuery) => this.endpoint.getWorkoutPrediction(query)
  getRideAnalysis = (rideId: string) => this.endpoint.getRideAnalysis(rideId)
  getPlannedActivityAnalysis = (id: string) => this.endpoint.getPlannedActivityAnalysis(id)
  getComparison = (query: ComparisonQuery) => this.endpoint.getComparison(query)

  async setPlannedActivityStatus(id: string, status: PlannedActivityStatus): Promise<void> {
    await this.writer.write(
      () => this.endpoint.setPlannedActivityStatus(id, status),
      (record) => this.db.plannedActivities.update({ ...readRecord<PlannedActivityRow>(plannedActivityFields, record), id }),
    )
  }
}
